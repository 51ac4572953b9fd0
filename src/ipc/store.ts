import type { DesktopStoreLoadErrorInfo } from '#shared/app.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import { annotationAndMain, mainOnly, reply, type Channels } from './channel.ts'

export type DesktopStoreResult =
  | { ok: true; store: DesktopStore }
  | { ok: false; error: DesktopStoreLoadErrorInfo }

export const storeChannels = {
  'store:get': {
    method: 'store.getStateResult',
    roles: annotationAndMain,
    appLockBypass: true,
    databaseIndependent: true,
    reply: reply<DesktopStoreResult>(),
  },
  'settings:save': {
    method: 'store.saveSettings',
    roles: mainOnly,
    databaseIndependent: true,
    args: ({ settingsSchema }) => [settingsSchema],
    reply: reply<DesktopStore>(),
  },
  'user:save': {
    method: 'store.saveUser',
    roles: mainOnly,
    args: ({ userPatchSchema }) => [userPatchSchema],
    reply: reply<{ user: UserProfile }>(),
  },
} as const satisfies Channels
