import type { BetterSQLite3Database } from 'drizzle-orm/better-sqlite3'
import type { SqliteConnection } from './sqlite.ts'

/** The query handle of one open connection. */
export type StoreDatabase = BetterSQLite3Database & { $client: SqliteConnection }
