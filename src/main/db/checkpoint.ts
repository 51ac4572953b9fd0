import { logError } from '#main/app/logger.ts'
import { createTaskWorker } from '#main/app/task-worker.ts'
import { getDatabase, getDatabasePath } from './connection.ts'
import { connectionOf, perDatabase } from './handle.ts'
import type { SqliteConnection } from './sqlite.ts'

// SQLite moves its log into the file within whichever commit finds it this long, and waits for the disk twice.
// Work that keeps filling the log has that done in another thread, a little sooner.
const AUTOMATIC_PAGES = 1000
const EARLY_PAGES = 750

const worker = createTaskWorker<string, null>({
  url: new URL('./checkpoint-thread.ts', import.meta.url),
  timeoutMs: 120_000,
  timedOut: () => new Error('DATABASE_CHECKPOINT_TIMEOUT'),
  exited: (_code, cause) => new Error('DATABASE_CHECKPOINT_FAILED', { cause }),
})

const bulkWritesOf = perDatabase(() => ({ running: 0 }))

/**
 * For one of many writes in a row, or a very large one: keeps the wait for the disk off the event loop. The caller
 * holds a lease, so that a restore finds no open connection.
 */
export async function writeInBulk<Result>(write: () => Result | Promise<Result>): Promise<Result> {
  const db = getDatabase()
  const connection = connectionOf(db)
  const writes = bulkWritesOf(db)
  if (writes.running++ === 0) connection.pragma('wal_autocheckpoint = 0')
  try {
    const result = await write()
    // Waited for: the log starts anew only when nothing was added to it meanwhile.
    if (connection.isOpen && hasLongLog(connection))
      await worker
        .run(getDatabasePath())
        .catch((error: unknown) => logError('sqlite.checkpoint_failed', error))
    return result
  } finally {
    if (--writes.running === 0 && connection.isOpen)
      connection.pragma(`wal_autocheckpoint = ${AUTOMATIC_PAGES}`)
  }
}

function hasLongLog(connection: SqliteConnection): boolean {
  const [, pages, written] = connection.pragma('wal_checkpoint(noop)').map(Number)
  return pages !== undefined && written !== undefined && pages >= EARLY_PAGES && written < pages
}
