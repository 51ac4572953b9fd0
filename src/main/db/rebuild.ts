import { applyMigrations, hasTable, readAppliedDatabaseMigrationIds } from './migrate.ts'
import { migrations } from './migrations/list.ts'
import { loadSQLiteDatabase, type SqliteConnection } from './sqlite.ts'

// Whoever made a backup may have put anything into its schema, and triggers would run as the reader's own
// application. So a restore takes the rows alone, into a schema of ours.

/** Work that still waits: here it would be done to another machine's files and keychain. */
const pendingTasks = [
  'secret_deletion_tasks',
  'article_source_cleanup_tasks',
  'reading_memory_projection_jobs',
]

/** The keychain entries that a row may name are its own. */
const keychainOwners = [
  { table: 'providers', column: 'api_key_ref', own: `'provider:' || id || ':apiKey'` },
  { table: 'weread_accounts', column: 'api_key_ref', own: `'weread:' || id || ':apiKey'` },
  { table: 'chatgpt_oauth_accounts', column: 'credential_ref', own: `'chatgpt-oauth:' || id` },
]

/** Writes a new library with the data of another, whose file is only read. */
export function rebuildLibrary(source: string, target: string): void {
  const Database = loadSQLiteDatabase()
  const library = new Database(target)
  try {
    // A target that is not finished is thrown away, so it needs no journal.
    library.pragma('journal_mode = off')
    library.pragma('foreign_keys = off')
    library.prepare('attach ? as source').run(source)
    const appliedIds = readAppliedDatabaseMigrationIds(library, 'source') ?? []
    applyMigrations(
      library,
      migrations.filter(({ id }) => appliedIds.includes(id)),
    )
    library.transaction(copyRows)(library)
    library.pragma('foreign_keys = on')
    library.transaction(settleIn)(library)
  } finally {
    library.close()
  }
}

function copyRows(library: SqliteConnection): void {
  const names = (select: string, ...values: string[]) =>
    library
      .prepare<string[], string>(`select name from ${select}`)
      .pluck()
      .all(...values)
  const tables = names(`pragma_table_list where schema = 'main' and type = 'table'
    and name not like '\\_\\_%' escape '\\' and name not like 'sqlite\\_%' escape '\\'`)
  const entryIndex = hasTable(library, 'reading_memory_entry_fts') ? ['reading_memory_entry_fts_content'] : []
  // A view can have rows without end.
  if (![...tables, ...entryIndex].every((name) => hasTable(library, name, 'source')))
    throw new Error('DATA_MANAGEMENT_NOT_VARELITH_BACKUP')
  for (const table of tables.filter((name) => !pendingTasks.includes(name))) {
    const columns = names('pragma_table_xinfo(?) where hidden = 0', table).map((column) => `"${column}"`)
    const values = columns.map((column) => `old.${column}`)
    // In their old order, so that a row follows the one it refers to. Our triggers fill the full-text tables.
    library.exec(`insert into main.${table} (${columns.join()})
      select ${values.join()} from source.${table} old order by old.rowid`)
  }
  // The one full-text table without a trigger.
  if (entryIndex.length > 0)
    library.exec(`
      insert into reading_memory_entry_fts (rowid, entry_id, article_id, kind, scope, search_text)
      select id, c0, c1, c2, c3, c4 from source.reading_memory_entry_fts_content`)
}

function settleIn(library: SqliteConnection): void {
  for (const { table, column, own } of keychainOwners)
    if (hasTable(library, table))
      library.exec(`update ${table} set ${column} = null
        where ${column} <> ${own} and substr(${column}, 1, length(${own}) + 1) <> ${own} || ':'`)
  library.exec(`
    update providers set api_key = '' where typeof(api_key) <> 'text';
    update app_settings set reading_memory_remote_consent = 0`)
  // What was derived from a thread that had changed since is derived anew.
  if (hasTable(library, 'reading_memory_evidence_receipts'))
    library.exec(`delete from reading_memory_evidence_receipts
      where (target_type, target_id) in (select target_type, target_id from source.reading_memory_projection_jobs)`)
}
