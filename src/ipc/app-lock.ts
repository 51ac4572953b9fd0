import type { DesktopStore } from '#shared/library.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export const isValidAppLockPin = (text: string) => /^\d{4}$/.test(text)

export interface AppLockStatus {
  /** A PIN is stored. */
  configured: boolean
  enabled: boolean
  locked: boolean
  shortcut?: string
}

export interface AppLockAttemptResult {
  /** `blocked`: a cool-down is running, and the PIN was not looked at. */
  status: 'verified' | 'invalid' | 'blocked'
  retryAfterMs: number
}

export interface AppLockVerifyResult extends AppLockAttemptResult {
  ok: boolean
}

export interface AppLockChannels {
  'appLock:getStatus': () => AppLockStatus
  'appLock:setPin': (entry: { pin: string; confirmPin: string }) => AppLockStatus
  'appLock:verifyPin': (entry: { pin: string }) => AppLockVerifyResult
  'appLock:unlock': (entry: { pin: string }) => DesktopStore
  'appLock:setLocked': (change: { locked: boolean }) => DesktopStore
  'appLock:setEnabled': (change: { enabled: boolean; pin?: string }) => DesktopStore
  'appLock:setShortcut': (change: { shortcut: string | null }) => DesktopStore
}

// The keychain may wait for its password, so these take their leases step by step.
const request = { roles: mainOnly, validation: 'schema', databaseIndependent: true } as const

export const appLockIpcInvokeDescriptors = {
  'appLock:getStatus': {
    ...request,
    route: ['appLock', 'getStatus'],
    validation: noArgs,
    appLockBypass: true,
  },
  'appLock:setPin': { ...request, route: ['appLock', 'setPin'] },
  'appLock:verifyPin': { ...request, route: ['appLock', 'verifyPin'] },
  'appLock:unlock': { ...request, route: ['appLock', 'unlock'], appLockBypass: true },
  'appLock:setLocked': { ...request, route: ['appLock', 'setLocked'] },
  'appLock:setEnabled': { ...request, route: ['appLock', 'setEnabled'] },
  'appLock:setShortcut': { ...request, route: ['appLock', 'setShortcut'] },
} as const satisfies Descriptors<AppLockChannels>
