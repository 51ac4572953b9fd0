import { applyMigrations } from './migrate.ts'
import { migrations } from './migrations/list.ts'
import { SqliteConnection } from './sqlite.ts'

/**
 * What a stranger put into the file, such as the expression of an index or thousands of tables over the same pages, can
 * take for ever to verify. So a schema that is not ours has only the plain rows of our tables checked: a restore takes
 * nothing else, and makes indexes and conditions of its own.
 */
export function isIntact(file: SqliteConnection, appliedIds: readonly string[] = []): boolean {
  const ours = schemaAfter(appliedIds)
  if (new Set(schemaOf(file).keys()).isSubsetOf(ours)) return file.pragma('integrity_check(1)')[0] === 'ok'
  file.pragma('ignore_check_constraints = on')
  const names = new Set(ours.values())
  return file
    .values<string>(plainTables)
    .filter((table) => names.has(table))
    .every((table) => file.value('select * from pragma_quick_check(?)', table) === 'ok')
}

const plainTables = `select name from pragma_table_list() as listed where schema = 'main' and type = 'table'
  and not exists (select 1 from pragma_table_xinfo(listed.name) where hidden > 0)`

/** What the file declares, with its name. */
const schemaOf = (connection: SqliteConnection) =>
  new Map(
    connection
      .all<{ sql: string; name: string }>(
        `select sql, name from sqlite_master where sql is not null and name not glob 'sqlite_*'`,
      )
      .map(({ sql, name }) => [sql, name]),
  )

function schemaAfter(appliedIds: readonly string[]): Map<string, string> {
  const library = new SqliteConnection(':memory:')
  try {
    applyMigrations(
      library,
      migrations.filter(({ id }) => appliedIds.includes(id)),
    )
    return schemaOf(library)
  } finally {
    library.close()
  }
}
