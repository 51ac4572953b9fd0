import type { userProfiles } from '#main/db/schema.ts'
import { normalizeUserProfile, type UserProfile } from '#shared/user-profile.ts'

type UserRow = typeof userProfiles.$inferSelect

export function rowToUser(row: UserRow | undefined): UserProfile {
  return normalizeUserProfile(row)
}

export function userToRow(user: UserProfile): UserRow {
  const { id, nickname, username, avatar, annotationColor, updatedAt } = normalizeUserProfile(user)
  return { id, nickname, username, avatar, annotationColor, updatedAt }
}

export function normalizeUsername(value: string, fallback = 'me'): string {
  return cutHandle(value.replaceAll(/[^\p{L}\p{N}_-]/gu, '')) || fallback
}

/** At most 32 code units, and never half a character, which SQLite could not store. */
export function cutHandle(handle: string): string {
  return handle.slice(0, 32).replace(/[\ud800-\udbff]$/, '')
}
