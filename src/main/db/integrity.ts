import { applyMigrations } from './migrate.ts'
import { migrations } from './migrations/list.ts'
import { SqliteConnection } from './sqlite.ts'

/**
 * What a stranger put into the file, such as the expression of an index, can take for ever to verify. So a schema that
 * is not ours has only its plain rows checked: a restore makes indexes and conditions of its own.
 */
export function isIntact(file: SqliteConnection, appliedIds: readonly string[] = []): boolean {
  if (schemaOf(file).isSubsetOf(schemaAfter(appliedIds))) return file.pragma('integrity_check(1)')[0] === 'ok'
  file.pragma('ignore_check_constraints = on')
  return file
    .values<string>(plainTables)
    .every((table) => file.value('select * from pragma_quick_check(?)', table) === 'ok')
}

const plainTables = `select name from pragma_table_list() as listed where schema = 'main' and type = 'table'
  and not exists (select 1 from pragma_table_xinfo(listed.name) where hidden > 0)`

const schemaOf = (connection: SqliteConnection) =>
  new Set(
    connection.values<string>(
      `select sql from sqlite_master where sql is not null and name not glob 'sqlite_*'`,
    ),
  )

function schemaAfter(appliedIds: readonly string[]): Set<string> {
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
