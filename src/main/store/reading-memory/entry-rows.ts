import {
  ENTRY_KINDS,
  ENTRY_SCOPES,
  ENTRY_VISIBILITIES,
  normalizeReadingMemoryEntry,
  SOURCE_TYPES,
  type ReadingMemoryEntry,
} from '#core/reading-memory/entries.ts'
import { parseStoredJson } from '#main/db/rows.ts'
import { normalizeTextAnchor } from '#core/reader-chat/stored-anchor.ts'
import { definedFields } from '#shared/defined-fields.ts'
import { isRecord, memberOf, stringField } from '#shared/runtime-guards.ts'
import { optionalText } from '#shared/stored-fields.ts'

const columnValues = {
  id: (entry) => entry.id,
  article_id: (entry) => entry.articleId,
  kind: (entry) => entry.kind,
  scope: (entry) => entry.scope,
  visibility: (entry) => entry.visibility,
  payload_version: (entry) => entry.payloadVersion,
  chapter_id: (entry) => entry.chapterId,
  segment_id: (entry) => entry.segmentId,
  paragraph_id: (entry) => entry.paragraphId,
  text_start: (entry) => entry.textRange?.textStart,
  text_end: (entry) => entry.textRange?.textEnd,
  agent_id: (entry) => entry.agentId,
  reader_id: (entry) => entry.readerId,
  source_type: (entry) => entry.sourceType,
  source_id: (entry) => entry.sourceId,
  source_annotation_id: (entry) => entry.sourceAnnotationId,
  source_comment_id: (entry) => entry.sourceCommentId,
  source_task_id: (entry) => entry.sourceTaskId,
  source_entry_ids: (entry) => JSON.stringify(entry.sourceEntryIds),
  supersedes_entry_id: (entry) => entry.supersedesEntryId,
  anchor: (entry) => entry.anchor && JSON.stringify(entry.anchor),
  payload: (entry) => JSON.stringify(entry.payload),
  created_at: (entry) => entry.createdAt,
  updated_at: (entry) => entry.updatedAt,
  deleted_at: (entry) => entry.deletedAt,
  deletion_reason: (entry) => entry.deletionReason,
} satisfies Record<string, (entry: ReadingMemoryEntry) => string | number | undefined>

export type ReadingMemoryEntryRow = Record<keyof typeof columnValues, unknown>

export const readingMemoryEntryColumns = Object.keys(columnValues)

/** In the order of `readingMemoryEntryColumns`; empty texts are stored as NULL. */
export function readingMemoryEntrySqlValues(entry: ReadingMemoryEntry): (string | number | null)[] {
  return Object.values(columnValues).map((valueOf) => {
    const value = valueOf(entry)
    return value === undefined || value === '' ? null : value
  })
}

/** Null for a row that is no valid entry. */
export function rowToReadingMemoryEntry(row: ReadingMemoryEntryRow): ReadingMemoryEntry | null {
  const { text_start: textStart, text_end: textEnd } = row
  const sourceEntryIds = parseStoredJson(row.source_entry_ids)
  const payload = parseStoredJson(row.payload)
  return normalizeReadingMemoryEntry(
    definedFields({
      id: stringField(row.id),
      articleId: stringField(row.article_id),
      kind: memberOf(ENTRY_KINDS, row.kind) ?? 'summary',
      scope: memberOf(ENTRY_SCOPES, row.scope) ?? 'book',
      visibility: memberOf(ENTRY_VISIBILITIES, row.visibility) ?? 'default',
      payloadVersion: Number(row.payload_version),
      chapterId: optionalText(row.chapter_id),
      segmentId: optionalText(row.segment_id),
      paragraphId: optionalText(row.paragraph_id),
      textRange: isInteger(textStart) && isInteger(textEnd) ? { textStart, textEnd } : undefined,
      agentId: optionalText(row.agent_id),
      readerId: optionalText(row.reader_id),
      sourceType: memberOf(SOURCE_TYPES, row.source_type) ?? 'import',
      sourceId: optionalText(row.source_id),
      sourceAnnotationId: optionalText(row.source_annotation_id),
      sourceCommentId: optionalText(row.source_comment_id),
      sourceTaskId: optionalText(row.source_task_id),
      sourceEntryIds: Array.isArray(sourceEntryIds) ? sourceEntryIds.map(stringField) : [],
      supersedesEntryId: optionalText(row.supersedes_entry_id),
      anchor: jsonTextAnchor(parseStoredJson(row.anchor)),
      payload: isRecord(payload) ? payload : {},
      createdAt: stringField(row.created_at),
      updatedAt: stringField(row.updated_at),
      deletedAt: optionalText(row.deleted_at),
      deletionReason: optionalText(row.deletion_reason),
    }),
  )
}

function isInteger(value: unknown): value is number {
  return Number.isInteger(value)
}

/** A complete anchor as plain text anchor: agents have no use for a PDF's rectangles. */
function jsonTextAnchor(stored: unknown) {
  const isComplete =
    isRecord(stored) &&
    [stored.exact, stored.prefix, stored.suffix].every((text) => typeof text === 'string') &&
    [stored.start, stored.end].every((offset) => typeof offset === 'number')
  return isComplete ? normalizeTextAnchor({ ...stored, kind: undefined }) : undefined
}
