import type { DesktopStoreLoadErrorInfo } from '#shared/app.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { AppSettingsPatch } from '#shared/settings-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import { annotationAndMain, mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export type DesktopStoreResult =
  | { ok: true; store: DesktopStore }
  | { ok: false; error: DesktopStoreLoadErrorInfo }

export interface StoreChannels {
  'store:get': () => DesktopStoreResult
  'settings:save': (patch: AppSettingsPatch) => DesktopStore
  'user:save': (patch: Partial<UserProfile>) => { user: UserProfile }
}

export const storeIpcInvokeDescriptors = {
  'store:get': {
    route: ['store', 'getStateResult'],
    roles: annotationAndMain,
    validation: noArgs,
    appLockBypass: true,
  },
  'settings:save': {
    route: ['store', 'saveSettings'],
    roles: mainOnly,
    validation: 'schema',
    databaseIndependent: true,
  },
  'user:save': { route: ['store', 'saveUser'], roles: mainOnly, validation: 'schema' },
} as const satisfies Descriptors<StoreChannels>
