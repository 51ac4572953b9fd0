import { expect, test } from 'vitest'
import { emptyDesktopStore, rendererStoreForAppLockState } from './desktop-store.ts'
import { normalizeAppSettings } from './settings.ts'
import { normalizeSelectionActionShortcutDraft } from './shortcuts.ts'

const defaults = normalizeAppSettings()

test.for<[given: object, changed: object]>([
  [{ appLockLocked: true, appLockLockOnStartup: true }, {}],
  [
    { appLockEnabled: 1, appLockLocked: 1 },
    { appLockEnabled: true, appLockLocked: true },
  ],
  [{ appLockShortcut: ' Mod+L ', lastSeenVersion: '' }, { appLockShortcut: 'Mod+L' }],
  [{ appLockShortcut: 'x'.repeat(81), libraryPageSize: 10, logRetentionDays: 7 }, {}],
  [{ soundEffectsEnabled: null, telemetryEnabled: 0 }, { telemetryEnabled: false }],
  [{ readingMemoryRemoteConsent: 1, messageSendShortcut: 'MOD-ENTER', stranger: 1 }, {}],
  [{ bilingualTranslationTargetLanguage: ' English ' }, { bilingualTranslationTargetLanguage: 'en' }],
  [{ bilingualTranslationTargetLanguage: '日本語' }, { bilingualTranslationTargetLanguage: 'ja' }],
  [
    { selectionActionShortcuts: { copy: ' x ', ask: 'ß' } },
    { selectionActionShortcuts: { copy: 'X', annotate: 'A', ask: 'Q' } },
  ],
  [{ selectionActionShortcuts: { copy: 'z', annotate: 'z', ask: 'y' } }, {}],
])('settings %j differ from the defaults by %j', ([given, changed]) => {
  expect(normalizeAppSettings(given)).toStrictEqual({ ...defaults, ...changed })
})

test('a draft of the shortcuts keeps a clash', () => {
  expect(normalizeSelectionActionShortcutDraft({ copy: 'a' })).toEqual({ copy: 'A', annotate: 'A', ask: 'Q' })
})

test('a locked store shows nothing but what the lock screen needs', () => {
  const lockScreen = { appLockEnabled: true, appLockLocked: true, uiLanguage: 'ja' } as const
  const store = {
    ...emptyDesktopStore,
    user: { ...emptyDesktopStore.user, nickname: 'Mika' },
    pins: [{ targetKind: 'article' as const, targetId: 'a', pinnedAt: '' }],
    settings: { ...defaults, ...lockScreen, defaultProviderId: 'p' },
  }
  const locked = rendererStoreForAppLockState(store)
  expect(locked).toEqual({ ...emptyDesktopStore, settings: { ...defaults, ...lockScreen } })
  expect(locked.pins).toBe(emptyDesktopStore.pins)

  const unlocked = { ...store, settings: { ...store.settings, appLockLocked: false } }
  expect(rendererStoreForAppLockState(unlocked)).toBe(unlocked)
})
