import { parentPort } from 'node:worker_threads'
import { errorMessage, recordField } from '#shared/runtime-guards.ts'
import { handleOf } from './handle.ts'
import type { Reads } from './reading-worker.ts'
import { loadSQLiteDatabase } from './sqlite.ts'

export interface ReadingTask {
  databasePath: string
  /** The module whose `reads` hold the one named. */
  module: string
  name: string
  args: unknown[]
}

/** The driver's own errors would lose their message on the way to another thread. */
export type ReadingAnswer = { result: unknown } | { failure: string; code: unknown }

async function answerTask({ databasePath, module, name, args }: ReadingTask): Promise<unknown> {
  const { reads }: { reads: Reads } = await import(module)
  const read = (await reads[name]?.()) as ((...given: unknown[]) => unknown) | undefined
  if (!read) throw new Error(`There is no read ${name}`)
  const Database = loadSQLiteDatabase()
  const connection = new Database(databasePath, { readonly: true, fileMustExist: true })
  try {
    // One snapshot for all statements of a task, while the main thread goes on writing.
    connection.exec('begin')
    return await read(handleOf(connection), ...args)
  } finally {
    connection.close()
  }
}

const answer = (message: ReadingAnswer) => parentPort?.postMessage(message)

parentPort?.on('message', (task: ReadingTask) => {
  answerTask(task)
    .then((result) => answer({ result }))
    .catch((error: unknown) => answer({ failure: errorMessage(error), code: recordField(error, 'code') }))
})
