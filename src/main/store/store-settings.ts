import { getDatabase } from '#main/db/connection.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { AppSettingsPatch } from '#shared/settings-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import * as repository from './settings-repository.ts'
import { readShellStore } from './store-snapshot.ts'

export async function saveSettings(patch: AppSettingsPatch): Promise<DesktopStore> {
  repository.upsertSettings(getDatabase(), patch)
  return readShellStore()
}

export function saveUser(patch: Partial<UserProfile>): { user: UserProfile } {
  return { user: repository.saveUserProfile(getDatabase(), patch) }
}

export function readAppLockSettings(): repository.AppLockSettings {
  return repository.readAppLockSettings(getDatabase())
}
