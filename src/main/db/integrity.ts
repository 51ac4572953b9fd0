import { applyMigrations, dataTables, storedColumns } from './migrate.ts'
import { migrations } from './migrations/list.ts'
import { SqliteConnection } from './sqlite.ts'

/**
 * What a stranger put into the file, such as the expression of an index or thousands of tables over the same pages, can
 * take for ever to verify. So a schema that is not ours has only the plain rows of our tables checked: a restore takes
 * nothing else, and makes indexes and conditions of its own.
 */
export function isIntact(file: SqliteConnection, appliedIds: readonly string[] = []): boolean {
  const library = new SqliteConnection(':memory:')
  try {
    applyMigrations(
      library,
      migrations.filter(({ id }) => appliedIds.includes(id)),
    )
    if (schemaOf(file).isSubsetOf(schemaOf(library))) return file.pragma('integrity_check(1)')[0] === 'ok'
    file.pragma('ignore_check_constraints = on')
    return dataTables(library)
      .filter((table) => isPlain(file, table))
      .every((table) => file.value('select * from pragma_quick_check(?)', table) === 'ok')
  } finally {
    library.close()
  }
}

const isPlain = (file: SqliteConnection, table: string) =>
  storedColumns(file, table).size > 0 &&
  !file.get('select 1 from pragma_table_xinfo(?) where hidden > 0', table)

const schemaOf = (connection: SqliteConnection) =>
  new Set(
    connection.values<string>(
      `select sql from sqlite_master where sql is not null and name not glob 'sqlite_*'`,
    ),
  )
