import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { recordStartupTiming } from '#renderer/app/kit/timing.ts'
import { useMountEffect } from '#renderer/app/kit/use-mount-effect.ts'
import { useDesktopStore } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import { AppIslandHost } from '#renderer/common/island/app-island-host.tsx'
import { AppMenuButton } from './menu/app-menu-button.tsx'
import { ReadyApp } from './ready-app.tsx'
import { StartupShell } from './startup-shell.tsx'
import { StoreLoadErrorScreen } from './store-load-error.tsx'

export function App() {
  const { store, loadError, refreshStore } = useDesktopStore(({ store, loadError, refreshStore }) => ({
    store,
    loadError,
    refreshStore,
  }))

  useMountEffect(() => {
    recordStartupTiming('app.mounted')
    recordStartupTiming('window.show_requested', {
      reason: 'app.mounted',
      storeLoaded: store !== null && loadError === null,
      storeLoadError: loadError !== null,
    })
    getDesktopApi().app.showMainWindow()
  })

  if (loadError) {
    return (
      <>
        <StoreReadyMark key="failed" storeLoaded={false} />
        <StoreLoadErrorScreen error={loadError} onRetry={refreshStore} />
        <AppMenuButton />
        <AppIslandHost />
      </>
    )
  }
  if (!store) return <StartupShell />
  return (
    <>
      <StoreReadyMark key="loaded" storeLoaded />
      <ReadyApp store={store} />
    </>
  )
}

function StoreReadyMark({ storeLoaded }: { storeLoaded: boolean }) {
  useMountEffect(() =>
    recordStartupTiming('store.ready_for_ui', { storeLoaded, storeLoadError: !storeLoaded }),
  )
  return null
}
