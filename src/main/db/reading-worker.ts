import { type MessagePort, receiveMessageOnPort } from 'node:worker_threads'
import { shareTurns } from '#main/app/share-turns.ts'
import { createTaskWorker } from '#main/app/task-worker.ts'
import { getDatabasePath } from './connection.ts'
import type { ReadableDatabase } from './handle.ts'
import type { ReadingAnswer, ReadingTask } from './reading-thread.ts'

/** Reads by name, each loaded when it is first asked for. A module exports its own as `reads`. */
export type Reads = Record<string, () => Promise<(db: ReadableDatabase, ...args: never[]) => unknown>>

/** The same reads for callers, who show with the database that they hold a lease. */
export type ReadCalls<Table extends Reads> = {
  [Name in keyof Table]: Awaited<ReturnType<Table[Name]>> extends (
    db: ReadableDatabase,
    ...args: infer Args
  ) => infer Result
    ? (db: ReadableDatabase, ...args: Args) => Promise<Awaited<Result>>
    : never
}

type AnyRead = (db: ReadableDatabase, ...args: unknown[]) => Promise<unknown>

export const createReadingWorker = () =>
  createTaskWorker<ReadingTask, ReadingAnswer>({
    url: new URL('./reading-thread.ts', import.meta.url),
    timeoutMs: 120_000,
    // Its start costs more than most reads, and whoever sorts or searches waits for it.
    idleMs: 600_000,
    timedOut: () => new Error('DATABASE_READ_TIMEOUT'),
    exited: (_code, cause) => new Error('DATABASE_READ_FAILED', { cause }),
  })

const sharedWorker = createReadingWorker()

/** Moves reads of the whole library off the event loop. Arguments and results are cloned. */
export function inReadingWorker<Table extends Reads>(
  module: string,
  reads: Table,
  worker = sharedWorker,
): ReadCalls<Table> {
  return callsOf(reads, (name) => async (_db, ...args) => {
    const answer = await worker.run({ databasePath: getDatabasePath(), module, name, args })
    if ('failure' in answer) throw Object.assign(new Error(answer.failure), { code: answer.code })
    return 'pieces' in answer ? joinInTurns(answer.pieces) : answer.result
  })
}

async function joinInTurns(pieces: MessagePort): Promise<unknown[]> {
  const list: unknown[] = []
  const giveWay = shareTurns()
  for (let next = receiveMessageOnPort(pieces); next; next = receiveMessageOnPort(pieces)) {
    list.push(...next.message)
    await giveWay()
  }
  pieces.close()
  return list
}

export function callsOf<Table extends Reads>(
  reads: Table,
  call: (name: string) => AnyRead,
): ReadCalls<Table> {
  return Object.fromEntries(Object.keys(reads).map((name) => [name, call(name)])) as ReadCalls<Table>
}
