import { appIpcInvokeDescriptors } from '#ipc/app.ts'
import { articleIpcInvokeDescriptors } from '#ipc/article.ts'
import { libraryCollectionIpcInvokeDescriptors } from '#ipc/library.ts'
import { logIpcInvokeDescriptors } from '#ipc/log.ts'
import { sourceImportIpcInvokeDescriptors } from '#ipc/source-import.ts'
import { storeIpcInvokeDescriptors } from '#ipc/store.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { assertAppLockSettingsUnlocked } from './app-lock-guard.ts'
import type { DesktopIpcHandlerContext } from './context.ts'
import { createDesktopIpc } from './desktop-ipc.ts'
import { lazy } from './lazy.ts'
import type { DesktopIpcPorts } from './ports.ts'
import type { RendererPublisher } from './publisher.ts'

type RegisterOptions = Pick<DesktopIpcPorts, 'shell' | 'roles'> &
  Pick<DesktopIpcHandlerContext, 'startupStoreInitialization' | 'getMainWindow'> & {
    publisher: RendererPublisher
  }

const storeSettings = lazy(() => import('#main/store/store-settings.ts'))

const pendingFamilies = [
  appIpcInvokeDescriptors,
  logIpcInvokeDescriptors,
  storeIpcInvokeDescriptors,

  articleIpcInvokeDescriptors,

  libraryCollectionIpcInvokeDescriptors,

  sourceImportIpcInvokeDescriptors,
]

/** Registers every handler; fails when a declared channel is left without one. */
export function registerIpc({
  shell,
  roles,
  publisher,
  startupStoreInitialization,
  getMainWindow,
}: RegisterOptions): void {
  async function assertUnlocked() {
    // The lock on start-up is applied by the initialization.
    await startupStoreInitialization
    const { readAppLockSettings } = await storeSettings()
    assertAppLockSettingsUnlocked(await readAppLockSettings())
  }

  const context: DesktopIpcHandlerContext = {
    ...createDesktopIpc({ shell, roles, withDatabaseLease, assertUnlocked }),
    ...publisher,
    startupStoreInitialization,
    getMainWindow,
  }

  context.assertDesktopIpcRegistrationComplete(pendingFamilies.flatMap((family) => Object.keys(family)))
}
