import { createTaskWorker } from '#main/app/task-worker.ts'
import { getDatabase, getDatabasePath } from './connection.ts'
import type { StoreDatabase } from './handle.ts'
import type { ReadingAnswer, ReadingTask } from './reading-thread.ts'

const worker = createTaskWorker<ReadingTask, ReadingAnswer>({
  url: new URL('./reading-thread.ts', import.meta.url),
  timeoutMs: 120_000,
  // Its start costs more than most reads, and whoever sorts or searches waits for it.
  idleMs: 600_000,
  timedOut: () => new Error('DATABASE_READ_TIMEOUT'),
  exited: (_code, cause) => new Error('DATABASE_READ_FAILED', { cause }),
})

/**
 * Moves a read of the whole library off the event loop. `operation` is an export of `module` under its own name;
 * its arguments and result are cloned. The caller holds a lease, so that a restore finds no open connection.
 */
export function inReadingWorker<Args extends unknown[], Result>(
  module: string,
  operation: (db: StoreDatabase, ...args: Args) => Result,
) {
  return async (...args: Args): Promise<Awaited<Result>> => {
    // Creates and migrates the file, which the worker only reads.
    getDatabase()
    const answer = await worker.run({ databasePath: getDatabasePath(), module, name: operation.name, args })
    if ('failure' in answer) throw Object.assign(new Error(answer.failure), { code: answer.code })
    return answer.result as Awaited<Result>
  }
}
