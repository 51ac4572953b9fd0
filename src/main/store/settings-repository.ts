import type { StoreDatabase } from '#main/db/connection.ts'
import { perDatabase } from '#main/db/executor.ts'
import { appSettings, userProfiles } from '#main/db/schema.ts'
import { definedFields } from '#shared/defined-fields.ts'
import type { AppSettings, AppSettingsPatch } from '#shared/settings-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import { mergeSettingsForUpsert, rowToSettings, settingsToRow } from './normalizers/settings.ts'
import { normalizeUsername, rowToUser, userToRow } from './normalizers/user.ts'

export type AppLockSettings = Pick<AppSettings, 'appLockEnabled' | 'appLockLocked' | 'appLockShortcut'>

// Kept prepared: the lock check reads the settings before every request.
const settingsQuery = perDatabase((db) => db.select().from(appSettings).prepare())

export function readSettings(db: StoreDatabase): AppSettings {
  return rowToSettings(settingsQuery(db).get())
}

export function upsertSettings(db: StoreDatabase, patch: AppSettingsPatch): void {
  const row = settingsToRow(mergeSettingsForUpsert(patch, readSettings(db)))
  db.insert(appSettings).values(row).onConflictDoUpdate({ target: appSettings.id, set: row }).run()
}

export function readAppLockSettings(db: StoreDatabase): AppLockSettings {
  const { appLockEnabled, appLockLocked, appLockShortcut } = readSettings(db)
  return definedFields({ appLockEnabled, appLockLocked, appLockShortcut })
}

export function readImportSettings(db: StoreDatabase): Pick<AppSettings, 'saveArticleImages' | 'uiLanguage'> {
  const { saveArticleImages, uiLanguage } = readSettings(db)
  return { saveArticleImages, uiLanguage }
}

export function readUserProfile(db: StoreDatabase): UserProfile {
  return rowToUser(db.select().from(userProfiles).get())
}

/** Empty fields of the patch keep what is stored; its id and time are not used. */
export function saveUserProfile(db: StoreDatabase, patch: Partial<UserProfile>): UserProfile {
  const stored = readUserProfile(db)
  const user: UserProfile = {
    id: stored.id,
    nickname: patch.nickname?.trim() || stored.nickname,
    username: normalizeUsername(patch.username || patch.nickname || stored.username),
    avatar: patch.avatar || stored.avatar,
    annotationColor: patch.annotationColor?.trim() || stored.annotationColor,
    updatedAt: new Date().toISOString(),
  }
  upsertUser(db, user)
  return user
}

function upsertUser(db: StoreDatabase, user: UserProfile): void {
  const row = userToRow(user)
  db.insert(userProfiles).values(row).onConflictDoUpdate({ target: userProfiles.id, set: row }).run()
}
