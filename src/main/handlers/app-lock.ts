import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { ShellWindow } from '#shell/types.ts'

export function registerAppLockIpc({
  handleDesktopIpc,
  sendFullStoreUpdated,
  startupStoreInitialization,
}: DesktopIpcHandlerContext): void {
  // Two of these channels pass the lock check, which is where the others wait for the lock on start-up.
  const lock = () => startupStoreInitialization().then(() => import('#main/upkeep/lock/app-lock.ts'))
  const publishFrom = (sender: ShellWindow) => (store: DesktopStore) => sendFullStoreUpdated(sender, store)

  handleDesktopIpc('appLock:getStatus', async () => (await lock()).readAppLockStatus())
  handleDesktopIpc('appLock:setPin', async (_sender, { pin, confirmPin }) =>
    (await lock()).setPin(pin, confirmPin),
  )
  handleDesktopIpc('appLock:verifyPin', async (_sender, { pin }) => (await lock()).verifyPin(pin))
  handleDesktopIpc('appLock:unlock', async (sender, { pin }) =>
    (await lock()).unlock(pin, publishFrom(sender)),
  )
  handleDesktopIpc('appLock:setLocked', async (sender, { locked }) =>
    (await lock()).setLocked(locked, publishFrom(sender)),
  )
  handleDesktopIpc('appLock:setEnabled', async (sender, { enabled, pin }) => {
    const { enable, disable } = await lock()
    return enabled ? enable(publishFrom(sender)) : disable(pin, publishFrom(sender))
  })
  handleDesktopIpc('appLock:setShortcut', async (sender, { shortcut }) =>
    (await lock()).setShortcut(shortcut, publishFrom(sender)),
  )
}
