import type { ReadingMemoryUsageKey } from '#shared/reading-memory-usage.ts'
import { keywordOnly } from './keyword-only.ts'
import { createReadingLibraryRuntime } from './library-runtime.ts'
import { startReadingMemoryEvidenceProjectionWorker, type ProjectionWorker } from './projection-worker.ts'
import { createReadingRelationsRuntime } from './relations-runtime.ts'
import { confirmPrivacy } from './request-context.ts'
import { createReadingReviewRuntime } from './review-runtime.ts'

export type ReadingMemoryRuntimes = ReturnType<typeof createReadingMemoryRuntimes>

/** All of reading memory, joined. Nothing runs in the background before `start`. */
export function createReadingMemoryRuntimes(recordUsage: (key: ReadingMemoryUsageKey) => void) {
  let projection: ProjectionWorker | undefined

  const ports = keywordOnly
  const relations = createReadingRelationsRuntime(ports.semanticIndex)
  const library = createReadingLibraryRuntime(ports.semanticIndex)
  const review = createReadingReviewRuntime({
    ...ports,
    onReviewInserted: (decision) => recordUsage(`review_${decision}`),
  })

  function cancelAll(): void {
    for (const runtime of [relations, library, review]) runtime.cancelAll()
  }

  return {
    relations,
    library,
    review,
    confirmPrivacy,
    cancelAll,
    start(): void {
      projection ??= startReadingMemoryEvidenceProjectionWorker({ onEvidenceChanged() {} })
    },
    onDatabaseRestored(): void {
      cancelAll()
      projection?.requestRun('database_restored')
    },
    async dispose(): Promise<void> {
      cancelAll()
      await projection?.dispose()
    },
  }
}
