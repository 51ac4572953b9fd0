import type { WrittenRow } from '#main/db/rows.ts'
import { normalizeUserProfile, type UserProfile } from '#shared/user-profile.ts'

/** The select list of a profile. */
export const userColumns =
  'id, nickname, username, avatar, annotation_color as annotationColor, updated_at as updatedAt'

export function userToRow(user: UserProfile): WrittenRow {
  const { id, nickname, username, avatar, annotationColor, updatedAt } = normalizeUserProfile(user)
  return { id, nickname, username, avatar, annotation_color: annotationColor, updated_at: updatedAt }
}

export function normalizeUsername(value: string, fallback = 'me'): string {
  return cutHandle(value.replaceAll(/[^\p{L}\p{N}_-]/gu, '')) || fallback
}

/** At most 32 code units, and never half a character, which SQLite could not store. */
export function cutHandle(handle: string): string {
  return handle.slice(0, 32).replace(/[\ud800-\udbff]$/, '')
}
