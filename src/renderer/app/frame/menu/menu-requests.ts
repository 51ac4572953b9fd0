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

/** The menu's commands that the main process carries out. */
export function createMenuRequests(desktopStore: DesktopStoreApi): AppSessionOptions['menuRequests'] {
  const { data, updates } = getDesktopApi()
  return {
    'check-updates': () => void updates.check().catch(console.error),
    'backup-database': () => void data.backupDatabase().catch(tellOfFailed('backup')),
    'restore-database': () =>
      void data
        .restoreDatabase()
        .then((result) => result.canceled || desktopStore.getState().receiveRestoredStore(result.store))
        .catch(tellOfFailed('restore')),
  }
}
