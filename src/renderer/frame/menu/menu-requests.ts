import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { dataManagementErrorMessage } from '#renderer/app/state/data-errors.ts'
import type { DesktopStoreApi } from '#renderer/app/state/desktop/desktop-store.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import type { AppSessionOptions } from '#renderer/app/state/session/session-store.ts'
import { t } from '#renderer/app/texts/i18n.ts'

const tellOfFailed = (what: 'backup' | 'restore') => (error: unknown) =>
  appToast.error(t(`settings.data.toast.${what}FailedTitle`), {
    description: dataManagementErrorMessage(error),
  })

async function checkForUpdates(): Promise<void> {
  const state = await getDesktopApi().updates.check()
  // A new version opens its own dialog.
  if (state.status === 'available') return
  const { updateStateCopy } = await import('#renderer/settings/about/update-copy.ts')
  appToast[state.status === 'error' ? 'error' : 'info'](updateStateCopy(state).sentence)
}

/** The menu's commands that the main process carries out. */
export function createMenuRequests(desktopStore: DesktopStoreApi): AppSessionOptions['menuRequests'] {
  const { data } = getDesktopApi()
  return {
    'check-updates': () =>
      void checkForUpdates().catch(() => appToast.error(t('about.updateState.errors.checkFailed'))),
    'backup-database': () => void data.backupDatabase().catch(tellOfFailed('backup')),
    'restore-database': () =>
      void data
        .restoreDatabase()
        .then((result) => result.canceled || desktopStore.getState().receiveRestoredStore(result.store))
        .catch(tellOfFailed('restore')),
  }
}
