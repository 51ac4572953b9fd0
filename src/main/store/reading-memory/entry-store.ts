import type { WritableDatabase } from '#main/db/handle.ts'
import {
  normalizeReadingMemoryEntry,
  readingMemoryEntrySearchText,
  type ReadingMemoryEntry,
} from '#core/reading-memory/entries.ts'
import { readingMemoryEntryColumns, readingMemoryEntrySqlValues } from './entry-rows.ts'

interface SoftDeletion {
  articleId: string
  entryIds: readonly string[]
  deletedAt: string
  reason: string
}

const valueColumns = readingMemoryEntryColumns.filter((column) => column !== 'id')
const storedValues = `(${valueColumns.join()})`
const newValues = `(${valueColumns.map((column) => `excluded.${column}`).join()})`

// Gives no row for an unchanged entry, which spares its full-text row: most entries of a batch are unchanged.
const upsertEntry = `
  insert into reading_memory_entries (${readingMemoryEntryColumns.join()})
  values (${readingMemoryEntryColumns.map(() => '?').join()})
  on conflict (id) do update set ${storedValues} = ${newValues} where ${storedValues} is not ${newValues}
  returning fts_key as ftsKey`

/** An immediate transaction, or a savepoint inside an open one. */
export function withReadingMemoryTransaction<T>(db: WritableDatabase, work: () => T): T {
  return db.transaction(work)
}

/** Writes all of the entries with their full-text rows, or, when one is invalid, none. */
export function upsertReadingMemoryEntries(
  entries: readonly ReadingMemoryEntry[],
  db: WritableDatabase,
): void {
  if (entries.length === 0) return
  const valid = entries.map(normalizeReadingMemoryEntry).filter((entry) => entry !== null)
  if (valid.length < entries.length) throw new Error('阅读记忆 entry 无效')

  withReadingMemoryTransaction(db, () => {
    // Full-text rows last: each statement on another table would flush them as a segment of their own.
    const written = valid.flatMap((entry) => {
      const row = db.get<{ ftsKey: number }>(upsertEntry, ...readingMemoryEntrySqlValues(entry))
      return row ? { entry, ftsKey: row.ftsKey } : []
    })
    for (const articleId of new Set(valid.map((entry) => entry.articleId))) deleteCachedViews(db, articleId)
    for (const { entry, ftsKey } of written) {
      deleteFullTextRow(db, ftsKey)
      if (!entry.deletedAt) insertFullTextRow(db, ftsKey, entry)
    }
  })
}

/** Marks those of the item's entries that are live as deleted and takes them out of search; gives their number. */
export function softDeleteReadingMemoryEntries(db: WritableDatabase, deletion: SoftDeletion): number {
  return withReadingMemoryTransaction(db, () => {
    const deleted = db.all<{ ftsKey: number }>(
      `update reading_memory_entries set deleted_at = @deletedAt, updated_at = @deletedAt, deletion_reason = @reason
       where id in (select value from json_each(@entryIds)) and +article_id = @articleId and deleted_at is null
       returning fts_key as ftsKey`,
      { ...deletion, entryIds: JSON.stringify(deletion.entryIds) },
    )
    for (const { ftsKey } of deleted) deleteFullTextRow(db, ftsKey)
    if (deleted.length > 0) deleteCachedViews(db, deletion.articleId)
    return deleted.length
  })
}

function insertFullTextRow(db: WritableDatabase, ftsKey: number, entry: ReadingMemoryEntry): void {
  const searchText = readingMemoryEntrySearchText(entry)
  if (!searchText) return
  db.run(
    'insert into reading_memory_entry_fts (rowid, entry_id, article_id, kind, scope, search_text) values (?, ?, ?, ?, ?, ?)',
    ftsKey,
    entry.id,
    entry.articleId,
    entry.kind,
    entry.scope,
    searchText,
  )
}

function deleteFullTextRow(db: WritableDatabase, ftsKey: number): void {
  db.run('delete from reading_memory_entry_fts where rowid = ?', ftsKey)
}

function deleteCachedViews(db: WritableDatabase, articleId: string): void {
  db.run('delete from reading_memory_projections where article_id = ?', articleId)
}
