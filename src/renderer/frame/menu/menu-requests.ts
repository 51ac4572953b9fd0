import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import type { DesktopStoreApi } from '#renderer/app/state/desktop/desktop-store.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import type { AppSessionOptions } from '#renderer/app/state/session/session-store.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { DesktopStore } from '#shared/library.ts'

async function checkForUpdates(): Promise<void> {
  const state = await getDesktopApi().updates.check()
  // A new version opens its own dialog, so no toast is needed.
  if (state.status === 'available') return
  const { updateStateCopy } = await import('#renderer/settings/about/update-copy.ts')
  appToast[state.status === 'error' ? 'error' : 'info'](updateStateCopy(state).sentence)
}

async function backUpDatabase(receiveStore: (store: DesktopStore) => void): Promise<void> {
  const { runDataAction } = await import('#renderer/settings/data/data-actions.ts')
  await runDataAction('backup-db', receiveStore)
}

export function createMenuRequests(desktopStore: DesktopStoreApi): AppSessionOptions['menuRequests'] {
  return {
    'check-updates': () =>
      void checkForUpdates().catch(() => appToast.error(t('about.updateState.errors.checkFailed'))),
    'backup-database': () => void backUpDatabase(desktopStore.getState().receiveRestoredStore),
    'restore-database': () =>
      void import('./restore-question.tsx').then((module) => module.askToRestoreDatabase()),
  }
}
