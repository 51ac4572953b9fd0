import type { DesktopStore } from '#shared/library.ts'
import { normalizeUiLanguage, type UiLanguage } from '#shared/settings-types.ts'
import { changeAppI18nLanguage } from './i18n.ts'

const storageKey = 'varelith.uiLanguage'

/** The language a window starts in, before the settings have arrived. */
export function readCachedUiLanguage(storage?: Pick<Storage, 'getItem'>): UiLanguage {
  try {
    return normalizeUiLanguage((storage ?? window.localStorage).getItem(storageKey))
  } catch {
    return 'zh-CN'
  }
}

export function writeCachedUiLanguage(language: unknown, storage?: Pick<Storage, 'setItem'>): void {
  try {
    const target = storage ?? window.localStorage
    target.setItem(storageKey, normalizeUiLanguage(language))
  } catch {
    // Without the cache the next start switches once the settings have arrived.
  }
}

/** For a window that hears nothing of the settings: it takes the language that the main window leaves here. */
export function followCachedUiLanguage(): void {
  addEventListener('storage', ({ key, newValue }) => {
    if (key === storageKey && newValue) changeAppI18nLanguage(newValue)
  })
}

export function applySavedSettings(
  nextStore: DesktopStore,
  applyStore: (store: DesktopStore) => unknown,
): void {
  writeCachedUiLanguage(nextStore.settings.uiLanguage)
  changeAppI18nLanguage(nextStore.settings.uiLanguage)
  applyStore(nextStore)
}
