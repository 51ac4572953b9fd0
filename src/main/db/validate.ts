import { Worker } from 'node:worker_threads'
import { assertDatabaseReaderCompatible } from './migrate.ts'
import type { DatabaseInspection } from './validate-worker.ts'

/** Fails unless the file is a whole library that this version can read. In a worker: it reads every page. */
export async function validateDatabaseBackupFile(path: string): Promise<void> {
  const inspection = await new Promise<DatabaseInspection>((resolve, reject) => {
    new Worker(new URL('./validate-worker.ts', import.meta.url), { workerData: path, execArgv: [] })
      .once('message', resolve)
      .once('error', reject)
  })
  if ('refusal' in inspection) throw new Error(inspection.refusal)
  assertDatabaseReaderCompatible(inspection.migrationIds, inspection.readerLevel)
}
