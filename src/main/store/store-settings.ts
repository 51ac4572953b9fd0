import type { WritableDatabase } from '#main/db/handle.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { AppSettingsPatch } from '#shared/settings-types.ts'
import { upsertSettings } from './settings-repository.ts'
import { readShellStore } from './store-snapshot.ts'

export { readAppLockSettings, saveUserProfile } from './settings-repository.ts'

export function saveSettings(db: WritableDatabase, patch: AppSettingsPatch): DesktopStore {
  upsertSettings(db, patch)
  return readShellStore(db)
}
