import type { Annotation, AnnotationAuthorRef, Comment } from '#shared/annotations.ts'
import { createTextAnchor } from '#shared/text-anchor.ts'
import { defaultUserProfile, type UserProfile } from '#shared/user-profile.ts'

export const NOON = '2026-03-04T12:00:00.000Z'
export const reader: UserProfile = { ...defaultUserProfile, nickname: 'Ada', avatar: 'ada.png' }
export const readerRef: AnnotationAuthorRef = {
  kind: 'user',
  userId: reader.id,
  username: reader.username,
  annotationColor: reader.annotationColor,
}
export const agent = {
  id: 'agent_1',
  username: 'lin-zhi',
  nickname: '林知',
  avatar: 'lin.webp',
  annotationColor: 'teal',
}
export const agentRef: AnnotationAuthorRef = { kind: 'agent', agentId: agent.id, username: 'old-name' }

export function comment(id: string, fields: Partial<Comment> = {}): Comment {
  return { id, author: readerRef, content: id, createdAt: NOON, ...fields }
}

export function annotation(fields: Partial<Annotation> = {}): Annotation {
  return {
    id: 'a',
    anchor: quoteAt(0),
    author: readerRef,
    color: reader.annotationColor,
    comments: [],
    createdAt: NOON,
    updatedAt: NOON,
    ...fields,
  }
}

export function quoteAt(start: number, quote = 'quote') {
  return createTextAnchor(' '.repeat(start) + quote, start, start + quote.length)
}
