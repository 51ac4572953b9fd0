import type { WritableDatabase } from '#main/db/connection.ts'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { dotProduct } from '#core/reading-memory/dot-product.ts'
import type { ReadingEvidenceCandidate } from '#main/store/reading-memory/evidence-search.ts'
import { readReadingMemoryVectorChunk } from '#main/store/reading-memory/vector-reads.ts'
import type { VectorModel } from '#main/store/reading-memory/vector-rows.ts'
import type { ReadingMemoryScope } from '#shared/reading-memory-search.ts'
import { libraryReads } from '#main/store/reads.ts'
import { withDatabase } from './database-step.ts'

export interface NearestSearch {
  model: VectorModel
  scope: ReadingMemoryScope
  vector: Float32Array
  /** Asked in each lease. Once it is false, nothing is found. */
  isCurrent: (db: WritableDatabase, generation: number) => boolean
  signal: AbortSignal
}

const candidateLimit = 40

/** The entries most like the vector, best first; of equals, the one with the smaller id. One chunk a turn. */
export async function findNearestEvidence(search: NearestSearch): Promise<ReadingEvidenceCandidate[]> {
  const { model, scope, vector, isCurrent, signal } = search
  const best: { candidate: ReadingEvidenceCandidate; score: number }[] = []

  for (const page of await withDatabase((db) => libraryReads.vectorPages(db, model, scope), signal)) {
    const rows = await withDatabase(
      (db, generation) => isCurrent(db, generation) && readReadingMemoryVectorChunk(db, model, page),
      signal,
    )
    if (!rows) return []
    for (const candidate of rows) {
      const score = dotProduct(candidate.vector, vector)
      if (!Number.isFinite(score) || score <= (best[candidateLimit - 1]?.score ?? -Infinity)) continue
      best.splice(best.findLastIndex((other) => other.score >= score) + 1, 0, { candidate, score })
      best.splice(candidateLimit)
    }
    await nextTurn()
  }
  return best.map(({ candidate }) => candidate)
}
