import { anchorTextRange, isWholeRange, type ReadingContextTextRange } from '#core/epub/text-ranges.ts'
import type { Annotation, AnnotationAuthorRef, Comment } from '#shared/annotations.ts'
import { oneLine } from '#shared/one-line.ts'
import { isRecord, uniqueTrimmedStrings } from '#shared/runtime-guards.ts'
import type { AnnotationAnchor } from '#shared/text-anchor.ts'

export const ENTRY_KINDS = [
  'summary',
  'trace',
  'anchor',
  'correction',
  'reader_signal',
  'progress',
  'preference',
  'retrieval_note',
] as const
export const ENTRY_SCOPES = ['segment', 'chapter', 'book', 'reader', 'agent'] as const
export const ENTRY_VISIBILITIES = ['default', 'hidden', 'agent_private', 'debug_only'] as const
export const SOURCE_TYPES = [
  'original_text',
  'ai_task',
  'annotation',
  'comment',
  'progress',
  'correction',
  'import',
] as const

/** Something highlighted or written in one item, in the form that agents search. */
export interface ReadingMemoryEntry {
  id: string
  articleId: string
  kind: (typeof ENTRY_KINDS)[number]
  scope: (typeof ENTRY_SCOPES)[number]
  visibility: (typeof ENTRY_VISIBILITIES)[number]
  payloadVersion: number
  chapterId?: string
  segmentId?: string
  paragraphId?: string
  textRange?: ReadingContextTextRange
  agentId?: string
  readerId?: string
  sourceType: (typeof SOURCE_TYPES)[number]
  sourceId?: string
  sourceAnnotationId?: string
  sourceCommentId?: string
  sourceTaskId?: string
  sourceEntryIds: string[]
  supersedesEntryId?: string
  anchor?: AnnotationAnchor
  payload: Record<string, unknown>
  createdAt: string
  updatedAt: string
  deletedAt?: string
  deletionReason?: string
}

interface ThreadInput {
  articleId: string
  annotation: Annotation
  /** These two replace, in every entry, what the thread itself says. */
  textRange?: ReadingContextTextRange
  createdAt?: string
}

export const annotationMemoryEntryId = (annotationId: string) => `annotation_memory_${annotationId}`
export const commentMemoryEntryId = (commentId: string) => `comment_memory_${commentId}`

export function normalizeReadingMemoryEntry(entry: ReadingMemoryEntry): ReadingMemoryEntry | null {
  const isValid =
    [entry.id, entry.articleId, entry.createdAt, entry.updatedAt].every(Boolean) &&
    ENTRY_KINDS.includes(entry.kind) &&
    ENTRY_SCOPES.includes(entry.scope) &&
    ENTRY_VISIBILITIES.includes(entry.visibility) &&
    SOURCE_TYPES.includes(entry.sourceType) &&
    Number.isInteger(entry.payloadVersion) &&
    entry.payloadVersion >= 1 &&
    (!entry.textRange || isWholeRange(entry.textRange))
  return isValid ? { ...entry, sourceEntryIds: uniqueTrimmedStrings(entry.sourceEntryIds) } : null
}

/** The annotation's entry, then those of its comments; blank quotes and comments give none. */
export function readingMemoryEntriesFromAnnotationThread(input: ThreadInput): ReadingMemoryEntry[] {
  return [
    readingMemoryEntryFromAnnotation(input),
    ...input.annotation.comments.map((comment) => readingMemoryEntryFromComment({ ...input, comment })),
  ].filter((entry) => entry !== null)
}

export function readingMemoryEntryFromAnnotation(input: ThreadInput): ReadingMemoryEntry | null {
  const { annotation } = input
  if (!annotation.id || !annotation.anchor.exact.trim()) return null
  const createdAt = input.createdAt ?? annotation.createdAt
  return {
    id: annotationMemoryEntryId(annotation.id),
    ...threadFields(input),
    ...authorFields(annotation.author),
    sourceType: 'annotation',
    sourceId: annotation.id,
    sourceEntryIds: [],
    payload: {
      source: 'annotation',
      author: authorKind(annotation.author),
      annotationType: annotation.annotationType,
      readingIntent: annotation.readingIntent,
      moveType: annotation.moveType,
      whyHere: annotation.whyHere,
      evidenceUsed: annotation.evidenceUsed,
      confidence: annotation.confidence,
      anchorExact: annotation.anchor.exact,
      ...usernameField(annotation.author),
      createdAt: annotation.createdAt,
      updatedAt: annotation.updatedAt,
    },
    createdAt,
    updatedAt: annotation.updatedAt || createdAt,
  }
}

export function readingMemoryEntryFromComment(
  input: ThreadInput & { comment: Comment },
): ReadingMemoryEntry | null {
  const { annotation, comment } = input
  const content = comment.content.trim()
  if (!comment.id || !content) return null
  const createdAt = input.createdAt ?? comment.createdAt
  return {
    id: commentMemoryEntryId(comment.id),
    ...threadFields(input),
    ...authorFields(comment.author),
    sourceType: 'comment',
    sourceId: comment.id,
    sourceCommentId: comment.id,
    sourceEntryIds: [annotationMemoryEntryId(annotation.id)],
    payload: {
      source: 'comment',
      author: authorKind(comment.author),
      content,
      replyTo: comment.replyTo,
      readingIntent: comment.readingIntent,
      reviewLabel: comment.reviewLabel,
      annotationId: annotation.id,
      anchorExact: annotation.anchor.exact,
      ...usernameField(comment.author),
      createdAt: comment.createdAt,
    },
    createdAt,
    updatedAt: createdAt,
  }
}

function threadFields({ articleId, annotation: { id, anchor }, textRange }: ThreadInput) {
  return {
    articleId,
    visibility: 'default',
    payloadVersion: 1,
    chapterId: anchor.chapterId,
    segmentId: anchor.segmentId,
    paragraphId: anchor.paragraphId,
    textRange: textRange ?? anchorTextRange(anchor) ?? undefined,
    sourceAnnotationId: id,
    anchor,
  } as const
}

function authorFields(author: AnnotationAuthorRef) {
  return author.kind === 'agent'
    ? ({ kind: 'trace', scope: 'agent', agentId: author.agentId } as const)
    : ({ kind: 'reader_signal', scope: 'reader', readerId: author.userId } as const)
}

function authorKind(author: AnnotationAuthorRef) {
  return author.kind === 'agent' ? 'ai' : 'user'
}

function usernameField({ kind, username }: AnnotationAuthorRef) {
  return kind === 'agent' ? { agentUsername: username } : { userUsername: username }
}

/** Every text of the payload, then the quote. */
export function readingMemoryEntrySearchText(entry: ReadingMemoryEntry): string {
  return oneLine(collectSearchTextParts([entry.payload, entry.anchor?.exact]).join(' '))
}

function collectSearchTextParts(value: unknown, parts: string[] = []): string[] {
  if (typeof value === 'string') parts.push(value)
  else if (Array.isArray(value) || isRecord(value)) {
    for (const member of Object.values(value)) collectSearchTextParts(member, parts)
  }
  return parts
}

/** Drops the entries that another entry of the list replaces. */
export function applySupersededEntryFilter(entries: readonly ReadingMemoryEntry[]): ReadingMemoryEntry[] {
  const superseded = new Set(entries.map((entry) => entry.supersedesEntryId))
  return entries.filter(({ id }) => !superseded.has(id))
}
