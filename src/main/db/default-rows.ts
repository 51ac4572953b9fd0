import { defaultUserProfile } from '#shared/user-profile.ts'
import { executorOf } from './executor.ts'
import type { StoreDatabase } from './handle.ts'
import { appSettings, userProfiles } from './schema.ts'

/** Writes the profile row and the settings row where they are missing, and leaves a stored one alone. */
export function ensureDefaultStoreRows(db: StoreDatabase): void {
  const executor = executorOf(db)
  const hasProfile = executor.get('select 1 from user_profiles')
  const hasSettings = executor.get('select 1 from app_settings')
  if (hasProfile && hasSettings) return
  executor.transaction(() => {
    if (!hasProfile) db.insert(userProfiles).values(defaultUserProfile).run()
    if (!hasSettings)
      db.insert(appSettings).values({ id: 'default', updatedAt: new Date().toISOString() }).run()
  })
}
