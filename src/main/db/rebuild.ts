import { statfsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { recordField } from '#shared/runtime-guards.ts'
import { disconnectAccounts } from './accounts.ts'
import {
  applyMigrations,
  dataTables,
  hasTable,
  readAppliedDatabaseMigrationIds,
  storedColumns,
} from './migrate.ts'
import { migrations } from './migrations/list.ts'
import { SqliteConnection } from './sqlite.ts'

// Whoever made a backup may have put anything into its schema, and triggers would run as the reader's own
// application. So a restore takes the rows alone, into a schema of ours.

const PAGE_BYTES = 4096
const SPARE_BYTES = 64 * 1024 * 1024

const leftOut = [
  // Work that still waits: here it would be done to another machine's files and keychain.
  'secret_deletion_tasks',
  'article_source_cleanup_tasks',
  'reading_memory_projection_jobs',
  // Copies of notes, which the next migration drops.
  'reading_memory_entries',
  'reading_memory_projections',
]

/** Writes a new library with the data of another, whose file is only read. It has no accounts. */
export function rebuildLibrary(source: string, target: string): void {
  const library = new SqliteConnection(target)
  try {
    // A target that is not finished is thrown away, so it needs no journal.
    library.pragma('journal_mode = off')
    library.pragma('foreign_keys = off')
    const limit = mostBytes(source)
    library.pragma(`max_page_count = ${Math.ceil(limit / PAGE_BYTES)}`)
    const appliedIds = appliedIdsOf(source)
    applyMigrations(
      library,
      migrations.filter(({ id }) => appliedIds.includes(id)),
    )
    const tables = dataTables(library)
    library.run('attach ? as source', source)
    library.transaction(() => copyRows(library, tables, limit))
    library.pragma('foreign_keys = on')
    library.transaction(() => settleIn(library))
  } catch (cause) {
    const isFull = recordField(cause, 'code') === 'SQLITE_FULL'
    const { bavail, bsize } = statfsSync(dirname(target))
    if (isFull && bavail * bsize > SPARE_BYTES)
      throw new Error('DATA_MANAGEMENT_NOT_VARELITH_BACKUP', { cause })
    throw cause
  } finally {
    library.close()
  }
}

function appliedIdsOf(path: string): string[] {
  const file = new SqliteConnection(path, { readonly: true, mustExist: true })
  try {
    return readAppliedDatabaseMigrationIds(file) ?? []
  } finally {
    file.close()
  }
}

/** Rows may share one long default, of which the file holds a single copy. */
function mostBytes(source: string): number {
  const sizes = [source, `${source}-wal`].map((path) => statSync(path, { throwIfNoEntry: false })?.size ?? 0)
  return 4 * Math.max(...sizes) + SPARE_BYTES
}

/** Any column takes bytes, on which a screen that expects a text would break. */
const textOf = (column: string) => `iif(typeof("${column}") = 'blob', cast("${column}" as text), "${column}")`

function copyRows(library: SqliteConnection, tables: readonly string[], limit: number): void {
  for (const table of tables) {
    const columns = storedColumns(library, table)
    if (!new Set(columns.keys()).isSubsetOf(storedColumns(library, table, 'source')))
      throw new Error('DATA_MANAGEMENT_NOT_VARELITH_BACKUP')
    if (leftOut.includes(table)) continue
    // SQLite may write all rows into a temporary file first, which the largest size of the library does not bound.
    const bytes = [...columns.keys()].map((name) => `total(octet_length("${name}"))`).join('+')
    if (Number(library.value(`select ${bytes} from source.${table}`)) > limit)
      throw new Error('DATA_MANAGEMENT_NOT_VARELITH_BACKUP')
    const names = [...columns.keys()].map((name) => `"${name}"`).join()
    const values = [...columns].map(([name, type]) => (type === 'blob' ? `"${name}"` : textOf(name))).join()
    // In their old order, so that a row follows the one it refers to. Our triggers fill the full-text tables.
    library.exec(`insert into main.${table} (${names}) select ${values} from source.${table} order by rowid`)
  }
}

function settleIn(library: SqliteConnection): void {
  disconnectAccounts(library)
  // Of several rows, the one that is read need not be the one that is written.
  library.exec(`delete from app_settings where id <> 'default'`)
  library.exec('update app_settings set reading_memory_remote_consent = 0')
  // What was derived from a thread that had changed since is derived anew.
  if (hasTable(library, 'reading_memory_evidence_receipts'))
    library.exec(`delete from reading_memory_evidence_receipts
      where (target_type, target_id) in (select target_type, target_id from source.reading_memory_projection_jobs)`)
}
