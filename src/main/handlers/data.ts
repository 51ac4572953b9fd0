import { dataIpcInvokeDescriptors, type DataRestoreResult } from '#ipc/data.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { DataManagement } from '#main/upkeep/backup/data-management.ts'
import * as dialogs from '#main/upkeep/backup/dialogs.ts'
import { getDataManagementPaths, openDataManagementPath } from '#main/upkeep/backup/paths.ts'
import type { ShellWindow } from '#shell/types.ts'

export function registerStoreDataIpc(
  { handleDesktopIpc, assertUnlocked, sendFullStoreUpdated }: DesktopIpcHandlerContext,
  data: DataManagement,
): void {
  /** The window stays usable beside a dialog, so the application may have been locked meanwhile. */
  async function withChoice<Result>(
    dialog: () => Promise<string | null>,
    work: (path: string) => Promise<Result>,
  ) {
    const path = await dialog()
    if (!path) return { canceled: true } as const
    await assertUnlocked(dataIpcInvokeDescriptors['data:database-restore'])
    return { canceled: false, ...(await work(path)) } as const
  }

  const publishFrom = (sender: ShellWindow) => (result: DataRestoreResult) => {
    if (!result.canceled) sendFullStoreUpdated(sender, result.store)
    return result
  }

  handleDesktopIpc('data:paths', getDataManagementPaths)
  handleDesktopIpc('data:open-path', (_sender, kind) => openDataManagementPath(kind))
  handleDesktopIpc('data:database-backup', () =>
    withChoice(dialogs.chooseDatabaseTarget, data.backUpDatabase),
  )
  handleDesktopIpc('data:full-backup', () =>
    withChoice(dialogs.chooseFullBackupParent, data.backUpEverything),
  )
  handleDesktopIpc('data:database-restore', (sender) =>
    withChoice(dialogs.chooseDatabaseSource, data.restoreDatabase).then(publishFrom(sender)),
  )
  handleDesktopIpc('data:full-restore', (sender) =>
    withChoice(dialogs.chooseFullBackup, data.restoreEverything).then(publishFrom(sender)),
  )
}
