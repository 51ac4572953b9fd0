import { appLockChannels } from '#ipc/app-lock.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { Handlers } from '#main/ipc/requests.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { ShellWindow } from '#shell/types.ts'

export function appLockHandlers({
  sendFullStoreUpdated,
  startupStoreInitialization,
}: DesktopIpcHandlerContext): Handlers<typeof appLockChannels> {
  // Waits for the start-up initialization, which may lock the application. Usually, `assertUnlocked` does this before a
  // handler is called, but not for channels with `appLockBypass`.
  const lock = () => startupStoreInitialization().then(() => import('#main/upkeep/lock/app-lock.ts'))
  const publishFrom = (sender: ShellWindow) => (store: DesktopStore) => sendFullStoreUpdated(sender, store)

  return {
    'appLock:getStatus': async () => (await lock()).readAppLockStatus(),
    'appLock:setPin': async (_request, { pin, confirmPin }) => (await lock()).setPin(pin, confirmPin),
    'appLock:verifyPin': async (_request, { pin }) => (await lock()).verifyPin(pin),
    'appLock:unlock': async ({ sender }, { pin }) => (await lock()).unlock(pin, publishFrom(sender)),
    'appLock:setLocked': async ({ sender }, { locked }) =>
      (await lock()).setLocked(locked, publishFrom(sender)),
    'appLock:setEnabled': async ({ sender }, { enabled, pin }) => {
      const { enable, disable } = await lock()
      return enabled ? enable(publishFrom(sender)) : disable(pin, publishFrom(sender))
    },
    'appLock:setShortcut': async ({ sender }, { shortcut }) =>
      (await lock()).setShortcut(shortcut, publishFrom(sender)),
  }
}
