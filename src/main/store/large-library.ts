import { getDatabase, type StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { inReadingWorker } from '#main/db/reading-worker.ts'

/** A pass over so many rows takes about half of what a turn of the event loop may. An item weighs three notes. */
const LARGE_ROW_COUNT = 20_000

// The highest keys stand in for the counts, which would themselves be a pass.
const selectRowCount = `select 3 * (select coalesce(max(fts_key), 0) from articles)
  + 3 * (select coalesce(max(fts_key), 0) from weread_books)
  + (select coalesce(max(fts_key), 0) from annotations) as count`

function isLargeLibrary(db: StoreDatabase): boolean {
  return (executorOf(db).get<{ count: number }>(selectRowCount)?.count ?? 0) > LARGE_ROW_COUNT
}

/**
 * A read that passes over the whole library: in the reading worker when that is large, and else here, where it
 * is over before the worker could have started. The caller holds a lease.
 */
export function wholeLibraryRead<Args extends unknown[], Result>(
  module: string,
  operation: (db: StoreDatabase, ...args: Args) => Result,
): (...args: Args) => Promise<Result> {
  const inWorker = inReadingWorker(module, operation)
  return async (...args) => {
    const db = getDatabase()
    return isLargeLibrary(db) ? inWorker(...args) : operation(db, ...args)
  }
}
