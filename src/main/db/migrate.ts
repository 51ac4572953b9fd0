import type { SqliteConnection } from './sqlite.ts'
import { DatabaseTooNewError } from './errors.ts'
import { migrations, supportedReaderLevel, type Migration } from './migrations/list.ts'

const bookkeepingTables = `
  create table if not exists __varelith_migrations (id text primary key not null, applied_at text not null);
  create table if not exists __varelith_metadata (key text primary key not null, value text not null);`

const raiseReaderLevel = `
  insert into __varelith_metadata (key, value) values ('database_reader_level', ?)
  on conflict (key) do update set value = excluded.value
  where cast(value as integer) < cast(excluded.value as integer)`

export function hasTable(connection: SqliteConnection, name: string, schema = 'main'): boolean {
  const find = `select 1 from ${schema}.sqlite_master where type = 'table' and name = ?`
  return connection.prepare(find).get(name) !== undefined
}

/** Nothing when the file is not one of ours. */
export function readAppliedDatabaseMigrationIds(
  connection: SqliteConnection,
  schema = 'main',
): string[] | undefined {
  if (!hasTable(connection, '__varelith_migrations', schema)) return undefined
  return connection.prepare<[], string>(`select id from ${schema}.__varelith_migrations`).pluck().all()
}

export function readDatabaseReaderLevelIfPresent(connection: SqliteConnection): number | undefined {
  if (!hasTable(connection, '__varelith_metadata')) return undefined
  const stored = connection
    .prepare<[], string>(`select value from __varelith_metadata where key = 'database_reader_level'`)
    .pluck()
    .get()
  const level = Number.parseInt(stored ?? '', 10)
  return Number.isNaN(level) ? undefined : level
}

/** Migrations of a newer version are fine as long as its reader level vouches for them. */
export function assertDatabaseReaderCompatible(appliedIds: string[], readerLevel: number | undefined): void {
  const unknownIds = appliedIds.filter((id) => !migrations.some((migration) => migration.id === id))
  const required = readerLevel ?? (unknownIds.length > 0 ? supportedReaderLevel + 1 : 0)
  if (required > supportedReaderLevel)
    throw new DatabaseTooNewError(required, supportedReaderLevel, unknownIds)
}

/** Each migration commits together with its bookkeeping, so an interrupted one leaves no trace. */
export function applyMigrations(connection: SqliteConnection, pending: readonly Migration[]): void {
  const apply = connection.transaction((migration: Migration) => {
    connection.exec(bookkeepingTables)
    connection.exec(migration.sql())
    connection
      .prepare('insert into __varelith_migrations (id, applied_at) values (?, ?)')
      .run(migration.id, new Date().toISOString())
    if (migration.readerLevel) connection.prepare(raiseReaderLevel).run(String(migration.readerLevel))
  })
  for (const migration of pending) apply.immediate(migration)
}
