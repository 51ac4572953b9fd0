import { parentPort } from 'node:worker_threads'
import { loadSQLiteDatabase } from './sqlite.ts'

parentPort?.on('message', (databasePath: string) => {
  const Database = loadSQLiteDatabase()
  const connection = new Database(databasePath, { fileMustExist: true })
  try {
    connection.pragma('synchronous = normal')
    // Passive: it holds up no reader and no writer.
    connection.pragma('wal_checkpoint(passive)')
  } finally {
    connection.close()
  }
  parentPort?.postMessage(null)
})
