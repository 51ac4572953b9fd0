import { parentPort, workerData } from 'node:worker_threads'
import { loadSQLiteDatabase, type SqliteConnection } from './sqlite.ts'
import { readAppliedDatabaseMigrationIds, readDatabaseReaderLevelIfPresent } from './migrate.ts'

export type DatabaseInspection = { refusal: string } | { migrationIds: string[]; readerLevel?: number }

function inspect(path: string): DatabaseInspection {
  const Database = loadSQLiteDatabase()
  let connection: SqliteConnection | undefined
  try {
    connection = new Database(path, { readonly: true, fileMustExist: true })
    if (connection.pragma('integrity_check(1)', { simple: true }) !== 'ok') {
      return { refusal: 'DATA_MANAGEMENT_DATABASE_INTEGRITY_FAILED' }
    }
    const migrationIds = readAppliedDatabaseMigrationIds(connection)
    if (!migrationIds) return { refusal: 'DATA_MANAGEMENT_NOT_VARELITH_BACKUP' }
    return { migrationIds, readerLevel: readDatabaseReaderLevelIfPresent(connection) }
  } catch {
    return { refusal: 'DATA_MANAGEMENT_INVALID_SQLITE_DATABASE' }
  } finally {
    connection?.close()
  }
}

parentPort?.postMessage(inspect(String(workerData)))
