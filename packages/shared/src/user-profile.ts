import { stringField } from './runtime-guards.ts'

export interface UserProfile {
  id: string
  nickname: string
  username: string
  avatar: string
  annotationColor: string
  updatedAt: string
}

export const defaultUserAnnotationColor = '#f4c95d'

export const defaultUserProfile: Readonly<UserProfile> = {
  id: 'user_local',
  nickname: '我',
  username: 'me',
  avatar: '',
  annotationColor: defaultUserAnnotationColor,
  updatedAt: '1970-01-01T00:00:00.000Z',
}

export function normalizeUserProfile(user?: Partial<UserProfile> | null): UserProfile {
  return {
    ...defaultUserProfile,
    ...user,
    id: stringField(user?.id) || defaultUserProfile.id,
    annotationColor: stringField(user?.annotationColor) || defaultUserAnnotationColor,
  }
}
