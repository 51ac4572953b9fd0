import { rendererStoreForAppLockState } from '#core/settings/desktop-store.ts'
import type { AppLockStatus, AppLockVerifyResult } from '#ipc/app-lock.ts'
import { DesktopIpcError, desktopIpcErrorCodes as codes } from '#ipc/errors/desktop-ipc-error.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { readAppLockSettings, saveSettings } from '#main/store/store-settings.ts'
import { readStore } from '#main/store/store-snapshot.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { AppSettingsPatch } from '#shared/settings-types.ts'
import { createAppLockAttemptPolicy } from './attempt-policy.ts'
import { lockSwitchedOff } from './lock-rules.ts'
import { deleteAppLockPin, hasAppLockPin, saveAppLockPin, verifyAppLockPin } from './pin.ts'

/** Tells the windows of a saved store. */
type Publish = (store: DesktopStore) => void

const attempts = createAppLockAttemptPolicy(verifyAppLockPin)
const readFlags = () => withDatabaseLease(readAppLockSettings)

export async function readAppLockStatus(): Promise<AppLockStatus> {
  const configured = await hasAppLockPin()
  const { appLockEnabled: enabled, appLockLocked: locked, appLockShortcut: shortcut } = await readFlags()
  return { configured, enabled, locked, ...(shortcut && { shortcut }) }
}

export async function setPin(pin: string, confirmPin: string): Promise<AppLockStatus> {
  if (pin !== confirmPin) throw new DesktopIpcError(codes.appLockPinMismatch)
  // Else anyone at an unlocked window could replace the PIN, and then switch the lock off with it.
  const status = await readAppLockStatus()
  if (status.enabled && status.configured) throw new DesktopIpcError(codes.appLockPinRequired)
  await saveAppLockPin(pin)
  attempts.reset()
  return { ...status, configured: true }
}

export async function verifyPin(pin: string): Promise<AppLockVerifyResult> {
  const result = await attempts.check(pin)
  return { ok: result.status === 'verified', ...result }
}

export async function unlock(pin: string, publish: Publish): Promise<DesktopStore> {
  await assertLockUsable()
  await assertPin(pin)
  const { appLockLocked } = await readFlags()
  return appLockLocked ? save({ appLockLocked: false }, publish) : withDatabaseLease(readStore)
}

export async function setLocked(locked: boolean, publish: Publish): Promise<DesktopStore> {
  if (!locked) throw new DesktopIpcError(codes.appLockUnlockRequired)
  await assertLockUsable()
  return save({ appLockLocked: true }, publish)
}

export async function enable(publish: Publish): Promise<DesktopStore> {
  if (!(await hasAppLockPin())) throw new DesktopIpcError(codes.appLockPinRequired)
  return save({ appLockEnabled: true }, publish)
}

export async function disable(pin: string | undefined, publish: Publish): Promise<DesktopStore> {
  if (pin === undefined) throw new DesktopIpcError(codes.appLockPinInvalid)
  await assertPin(pin)
  const store = await save(lockSwitchedOff, publish)
  await deleteAppLockPin()
  attempts.reset()
  return store
}

export function setShortcut(shortcut: string | null, publish: Publish): Promise<DesktopStore> {
  return save({ appLockShortcut: shortcut ?? undefined }, publish)
}

async function save(patch: AppSettingsPatch, publish: Publish): Promise<DesktopStore> {
  const store = await withDatabaseLease((db) => saveSettings(db, patch))
  publish(store)
  return rendererStoreForAppLockState(store)
}

async function assertLockUsable(): Promise<void> {
  if (!(await readFlags()).appLockEnabled) throw new DesktopIpcError(codes.appLockDisabled)
  if (!(await hasAppLockPin())) throw new DesktopIpcError(codes.appLockPinRequired)
}

async function assertPin(pin: string): Promise<void> {
  const { status, retryAfterMs } = await attempts.check(pin)
  if (status === 'verified') return
  const code = status === 'blocked' ? codes.appLockRateLimited : codes.appLockPinInvalid
  throw new DesktopIpcError(code, code, { detail: { retryAfterMs } })
}
