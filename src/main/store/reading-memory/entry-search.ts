import type { ReadableDatabase } from '#main/db/handle.ts'
import { mergeReadingContextTextRanges, type ReadingContextTextRange } from '#core/epub/text-ranges.ts'
import { applySupersededEntryFilter, type ReadingMemoryEntry } from '#core/reading-memory/entries.ts'
import { substringTest } from '#main/db/search-text.ts'
import { clamp } from '#shared/clamp.ts'
import {
  readingMemoryEntryColumns,
  rowToReadingMemoryEntry,
  type ReadingMemoryEntryRow,
} from './entry-rows.ts'

export interface ReadingMemorySearch {
  articleId: string
  query: string
  limit?: number
  agentId?: string
  /** Only entries of other agents. */
  excludeAgentId?: string
  requireAgentId?: boolean
  visibility?: readonly ReadingMemoryEntry['visibility'][]
  /** Only entries that lie within one of these; an empty list admits nothing. */
  visibleRanges?: readonly ReadingContextTextRange[]
  /** The word index keeps a run of Chinese text as one word, so part of one is only found as a substring. */
  fallbackToSubstring?: boolean
}

const defaultLimit = 20
const maxLimit = 100
const maxQueryWords = 16

const admitted = `
  e.article_id = @articleId and e.deleted_at is null
  and (@agentId is null or e.agent_id = @agentId)
  and (@excludeAgentId is null or e.agent_id <> @excludeAgentId)
  and (not @requireAgentId or e.agent_id is not null)
  and (@visibility is null or e.visibility in (select value from json_each(@visibility)))
  and (@ranges is null or exists (select 1 from json_each(@ranges)
    where e.text_start >= value ->> 'textStart' and e.text_end <= value ->> 'textEnd'))`

// One pass over the hits, which the plus enforces: asked row by row, `bm25` counts them all anew for each row.
const selectByWords = `select entry_id as id from reading_memory_entry_fts
  where reading_memory_entry_fts match @words
    and +rowid in (select e.fts_key from reading_memory_entries e where ${admitted})
  order by bm25(reading_memory_entry_fts) limit @limit`
// From the item's entries to their full-text rows; the other way round would read the text of the whole library.
const selectBySubstring = (test: string) => `select e.id from reading_memory_entries e
  cross join reading_memory_entry_fts f on f.rowid = e.fts_key
  where ${admitted} and f.search_text ${test} order by e.fts_key limit @limit`
const selectEntries = `select ${readingMemoryEntryColumns.join()} from reading_memory_entries e where ${admitted}
  and (e.id in (select value from json_each(@ids)) or e.supersedes_entry_id in (select value from json_each(@ids)))
  order by e.created_at, e.id`

/** The item's entries that hold every word of the query, best first. */
export function searchReadingMemoryEntries(
  db: ReadableDatabase,
  search: ReadingMemorySearch,
): ReadingMemoryEntry[] {
  const words = readingMemoryFtsQuery(search.query)
  if (!words) return []
  const limit = clamp(Math.floor(search.limit || defaultLimit), 1, maxLimit)
  const filter = { ...filterParameters(search), limit }
  const findIds = (sql: string, query: object) =>
    db.all<{ id: string }>(sql, { ...filter, ...query }).map(({ id }) => id)
  const readEntries = (ids: string[]) =>
    applySupersededEntryFilter(
      db
        .all<ReadingMemoryEntryRow>(selectEntries, { ...filter, ids: JSON.stringify(ids) })
        .flatMap((row) => rowToReadingMemoryEntry(row) ?? []),
    )

  const ranked = findIds(selectByWords, { words })
  if (ranked.length > 0) {
    const entries = new Map(readEntries(ranked).map((entry) => [entry.id, entry]))
    return ranked.flatMap((id) => entries.get(id) ?? [])
  }
  const substring = search.fallbackToSubstring && substringTest(search.query)
  return substring ? readEntries(findIds(selectBySubstring(substring.sql), { search: substring.search })) : []
}

function readingMemoryFtsQuery(query: string): string {
  const words = [...new Set(query.match(/[\p{L}\p{M}\p{N}_]+/gu))]
  return words
    .slice(0, maxQueryWords)
    .map((word) => `"${word}"`)
    .join(' ')
}

function filterParameters(search: ReadingMemorySearch) {
  return {
    articleId: search.articleId,
    agentId: search.agentId || null,
    excludeAgentId: search.excludeAgentId || null,
    requireAgentId: search.requireAgentId ? 1 : 0,
    visibility: search.visibility?.length ? JSON.stringify(search.visibility) : null,
    ranges: search.visibleRanges ? JSON.stringify(mergeReadingContextTextRanges(search.visibleRanges)) : null,
  }
}
