import { readDatabaseLifecycle, withDatabaseLease, type WritableDatabase } from '#main/db/connection.ts'
import { afterDatabaseMaintenance } from '#main/db/maintenance.ts'
import { untilAborted } from '#shared/waiting.ts'

export type DatabaseRunner = <T>(work: (db: WritableDatabase) => T | Promise<T>) => Promise<T>

/**
 * Runs each step with its own database lease. Waits while a backup is being restored, and rejects if the database has
 * been replaced or `disposed` has aborted. So a run that began in the old library never writes into the restored one.
 */
export function createPinnedDatabaseRunner(disposed: AbortSignal): DatabaseRunner {
  let pinned = readDatabaseLifecycle().generation || undefined
  return (work) => {
    const step = async (db: WritableDatabase) => {
      disposed.throwIfAborted()
      const result = await work(db)
      pinned ??= readDatabaseLifecycle().generation || undefined
      return result
    }
    return untilAborted(
      afterDatabaseMaintenance(() => withDatabaseLease(step, pinned)),
      disposed,
    )
  }
}
