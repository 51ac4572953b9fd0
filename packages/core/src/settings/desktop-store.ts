import type { DesktopStore } from '#shared/library.ts'
import type { AppSettings } from '#shared/settings-types.ts'
import { defaultUserProfile } from '#shared/user-profile.ts'
import { normalizeAppSettings } from './settings.ts'

/** An empty store. Copies must keep its arrays, because a window reloads the catalog when an array is replaced. */
export const emptyDesktopStore: DesktopStore = {
  user: defaultUserProfile,
  settings: normalizeAppSettings(),
  providers: [],
  agents: [],
  articles: [],
  collections: [],
  collectionMembers: [],
  pins: [],
}

/** The settings that the lock screen needs. */
export const lockedRendererSettingKeys = [
  'appLockEnabled',
  'appLockLocked',
  'appLockLockOnStartup',
  'appLockShortcut',
  'onboardingCompletedAt',
  'soundEffectsEnabled',
  'soundEffectsVolume',
  'themeId',
  'uiLanguage',
] as const satisfies (keyof AppSettings)[]

export function isAppLockSettingsLocked(
  settings: Partial<Pick<AppSettings, 'appLockEnabled' | 'appLockLocked'>>,
): boolean {
  return Boolean(settings.appLockEnabled && settings.appLockLocked)
}

/** Returns the store for a window. While the application is locked, it only contains the lock screen's settings. */
export function rendererStoreForAppLockState(store: DesktopStore): DesktopStore {
  if (!isAppLockSettingsLocked(store.settings)) return store
  const kept = Object.fromEntries(lockedRendererSettingKeys.map((key) => [key, store.settings[key]]))
  return { ...emptyDesktopStore, settings: normalizeAppSettings(kept) }
}

export function lockedRendererStoreFromStatus(status: {
  enabled: boolean
  locked: boolean
  shortcut?: string
}): DesktopStore {
  const settings = normalizeAppSettings({
    appLockEnabled: status.enabled,
    appLockLocked: status.locked,
    appLockShortcut: status.shortcut,
  })
  return { ...emptyDesktopStore, settings }
}
