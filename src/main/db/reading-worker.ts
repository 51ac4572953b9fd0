import { createTaskWorker } from '#main/app/task-worker.ts'
import { getDatabase, getDatabasePath } from './connection.ts'
import type { StoreDatabase } from './handle.ts'
import type { ReadingAnswer, ReadingTask } from './reading-thread.ts'

type Read = (db: StoreDatabase, ...args: never[]) => unknown

/** A read as its caller sees it: without the database, and answered later. */
type Remote<Operation> = Operation extends (db: StoreDatabase, ...args: infer Args) => infer Result
  ? (...args: Args) => Promise<Awaited<Result>>
  : never

const worker = createTaskWorker<ReadingTask, ReadingAnswer>({
  url: new URL('./reading-thread.ts', import.meta.url),
  timeoutMs: 120_000,
  timedOut: () => new Error('DATABASE_READ_TIMEOUT'),
  exited: (_code, cause) => new Error('DATABASE_READ_FAILED', { cause }),
})

/**
 * Moves a read of the whole library off the event loop. `operation` is an export of `module` under its own name;
 * its arguments and result are cloned. The caller holds a lease, so that a restore finds no open connection.
 */
export function inReadingWorker<Operation extends Read>(module: string, operation: Operation) {
  async function read(...args: unknown[]): Promise<unknown> {
    // Creates and migrates the file, which the worker only reads.
    getDatabase()
    const answer = await worker.run({ databasePath: getDatabasePath(), module, name: operation.name, args })
    if ('failure' in answer) throw Object.assign(new Error(answer.failure), { code: answer.code })
    return answer.result
  }
  return read as Remote<Operation>
}
