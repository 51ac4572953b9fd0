import type { RunResult } from 'better-sqlite3'
import type { BetterSQLite3Database } from 'drizzle-orm/better-sqlite3'
import type { BaseSQLiteDatabase } from 'drizzle-orm/sqlite-core'
import type { SqliteConnection } from './sqlite.ts'

/** The query handle of one open connection. */
export type StoreDatabase = BetterSQLite3Database & { $client: SqliteConnection }

/** The query handle or one of its transactions. */
export type StoreQueries = BaseSQLiteDatabase<'sync', RunResult>
