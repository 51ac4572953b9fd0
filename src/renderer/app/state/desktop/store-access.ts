import { isAppLockSettingsLocked } from '#core/settings/desktop-store.ts'
import type { DesktopStore } from '#shared/library.ts'

/** What actions need of the desktop store: the held snapshot, and the way to replace it. */
export interface DesktopStoreAccess {
  getStore: () => DesktopStore | null
  /** Answers the store as the window holds it, which is next to empty while the application is locked. */
  applyStore: (store: DesktopStore) => DesktopStore
}

export function isStoreLocked(store: DesktopStore | null) {
  return store !== null && isAppLockSettingsLocked(store.settings)
}

export function requireDesktopStore(store: DesktopStore | null) {
  if (!store) throw new Error('Desktop store is not loaded')
  return store
}
