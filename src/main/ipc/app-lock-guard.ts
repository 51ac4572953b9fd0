import { isAppLockSettingsLocked } from '#core/settings/desktop-store.ts'
import { DesktopIpcError, desktopIpcErrorCodes } from '#ipc/errors/desktop-ipc-error.ts'
import type { AppSettings } from '#shared/settings-types.ts'

export function assertAppLockSettingsUnlocked(
  settings: Pick<AppSettings, 'appLockEnabled' | 'appLockLocked'>,
): void {
  if (isAppLockSettingsLocked(settings)) throw new DesktopIpcError(desktopIpcErrorCodes.appLockRequired)
}
