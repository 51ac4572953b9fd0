import { setImmediate as nextTurn } from 'node:timers/promises'
import { writeInBulk } from '#main/db/checkpoint.ts'
import { readDatabaseLifecycle, withDatabaseLease, type WritableDatabase } from '#main/db/connection.ts'
import { deleteReadingMemoryModelVectors } from '#main/store/reading-memory/vector-writes.ts'

/** One step in a lease of its own. What was read under one generation must not be used under another. */
export function withDatabase<T>(
  step: (db: WritableDatabase, generation: number) => T | Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  return withDatabaseLease((db) => {
    signal?.throwIfAborted()
    return step(db, readDatabaseLifecycle().generation)
  })
}

/** Deletes a model's vectors in portions for as long as that is wanted; tells whether all are gone. */
export async function deleteVectors(
  modelVersion: string,
  isWanted: (db: WritableDatabase, generation: number) => boolean = () => true,
): Promise<boolean> {
  for (;;) {
    const hasMore = await withDatabase((db, generation) =>
      isWanted(db, generation)
        ? writeInBulk(() => deleteReadingMemoryModelVectors(db, modelVersion))
        : undefined,
    )
    if (!hasMore) return hasMore === false
    await nextTurn()
  }
}
