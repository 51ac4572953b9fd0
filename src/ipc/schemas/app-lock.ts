import { z } from 'zod'
import type { AppLockChannels } from '#ipc/app-lock.ts'
import { appLockPinSchema as pin, appLockShortcutSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

export const appLockIpcInvokeSchemas: Schemas<AppLockChannels> = {
  'appLock:setPin': z.tuple([z.object({ pin, confirmPin: pin })]),
  'appLock:verifyPin': z.tuple([z.object({ pin })]),
  'appLock:unlock': z.tuple([z.object({ pin })]),
  'appLock:setLocked': z.tuple([z.object({ locked: z.boolean() })]),
  'appLock:setEnabled': z.tuple([z.object({ enabled: z.boolean(), pin: pin.optional() })]),
  'appLock:setShortcut': z.tuple([z.object({ shortcut: appLockShortcutSchema })]),
}
