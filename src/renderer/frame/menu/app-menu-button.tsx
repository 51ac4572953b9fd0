import { LazyScreen } from '#renderer/frame/lazy-screen.tsx'
import { createLazyModule } from '#renderer/app/state/modules/lazy-module.ts'

const menuModule = createLazyModule(() => import('./app-menu.tsx'))

/** Stands in for the menu bar. It comes a moment after the first frame, which does without the menus' code. */
export function AppMenuButton() {
  return (
    <LazyScreen module={menuModule} fallback={null}>
      {({ AppMenu }) => <AppMenu />}
    </LazyScreen>
  )
}
