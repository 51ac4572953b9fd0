import { t } from '#renderer/app/texts/i18n.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { UserProfile } from '#shared/user-profile.ts'

/**
 * Returns the user's profile as it was when the annotation was made, with the current picture. An agent's annotation
 * doesn't contain the user's profile, so the user is called "Me".
 */
export function annotationUserProfile(
  { author, color }: Pick<Annotation, 'author' | 'color'>,
  { avatar, updatedAt }: Pick<UserProfile, 'avatar' | 'updatedAt'>,
): UserProfile {
  const profile = {
    id: 'user',
    nickname: t('common.me'),
    username: 'user',
    annotationColor: color,
    avatar,
    updatedAt,
  }
  if (author.kind === 'agent') return profile
  return {
    ...profile,
    id: author.userId || profile.id,
    nickname: author.nickname || author.username,
    username: author.username || profile.username,
    annotationColor: author.annotationColor || color,
  }
}
