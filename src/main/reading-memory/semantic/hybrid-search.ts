import type { WritableDatabase } from '#main/db/connection.ts'
import { logError } from '#main/app/logger.ts'
import { assertReadingMemoryEmbeddingVectors } from '#main/reading-memory/embedding/protocol.ts'
import { ReadingMemoryEmbeddingError } from '#main/reading-memory/embedding/service.ts'
import type { InstalledModel } from '#main/reading-memory/model/lifecycle.ts'
import { rankReadingEvidence, searchReadingEvidence } from '#main/store/reading-memory/evidence-search.ts'
import { readActiveReadingMemoryModelVersion } from '#main/store/reading-memory/vector-writes.ts'
import { libraryReads } from '#main/store/reads.ts'
import { materializeReadingEvidenceCandidates } from '#main/store/store-reading-memory.ts'
import type {
  ReadingEvidenceSearchResult,
  ReadingMemoryIndexStatus,
  ReadingMemoryScope,
} from '#shared/reading-memory-search.ts'
import { withDatabase } from './database-step.ts'
import { isSameModel, vectorModelOf, type Models } from './models.ts'
import { findNearestEvidence } from './nearest.ts'

export interface EvidenceQuery {
  query: string
  scope: ReadingMemoryScope
  limit?: number
}

interface SearchPorts {
  models: Models
  readStatus: (db: WritableDatabase, scope: ReadingMemoryScope) => Promise<ReadingMemoryIndexStatus>
  signal: AbortSignal
}

/** The model may be starting, or hang: a question does not wait for that. */
const embeddingPatienceMs = 3000

/** Searches by keyword and by meaning, and merges both. Whenever meaning gives nothing, keywords answer alone. */
export async function searchReadingMemoryEvidence(
  { query: asked, scope, limit }: EvidenceQuery,
  { models, readStatus, signal }: SearchPorts,
): Promise<ReadingEvidenceSearchResult> {
  const query = asked.trim().normalize('NFC')
  /** Differs after a restore or a change of model. */
  const stampOf = (db: WritableDatabase, generation: number) =>
    JSON.stringify([generation, readActiveReadingMemoryModelVersion(db), models.forQueries(db)?.internalId])

  const { stamp, model } = await withDatabase(async (db, generation) => {
    const [stamp, model] = [stampOf(db, generation), models.forQueries(db)]
    const isUsable = model && query && (await libraryReads.hasVectors(db, vectorModelOf(model), scope))
    return { stamp, model: isUsable ? model : undefined }
  }, signal)
  const isCurrent = (db: WritableDatabase, generation: number) => stampOf(db, generation) === stamp

  let hasFailed = false
  async function searchByMeaning(installed: InstalledModel) {
    try {
      const vector = await embedQuery(models, installed, query, signal)
      return await findNearestEvidence({ model: vectorModelOf(installed), scope, vector, isCurrent, signal })
    } catch (error) {
      signal.throwIfAborted()
      hasFailed = true
      // The failure itself may quote the query.
      const code = error instanceof ReadingMemoryEmbeddingError ? error.code : undefined
      logError('reading_memory.semantic_search_failed', new Error('Local semantic search failed'), { code })
      return []
    }
  }
  const nearest = model ? await searchByMeaning(model) : []

  const result = await withDatabase(async (db, generation): Promise<ReadingEvidenceSearchResult> => {
    const status = await readStatus(db, scope)
    if (nearest.length > 0 && isCurrent(db, generation)) {
      const matches = await libraryReads.keywordCandidates(db, query, scope)
      // Nothing is awaited from here on: the evidence is that of the moment of the answer.
      const byMeaning = materializeReadingEvidenceCandidates(db, nearest, scope)
      if (byMeaning.length > 0) {
        const evidence = rankReadingEvidence(db, { candidates: matches, near: byMeaning, scope, limit })
        return { ...status, evidence, mode: 'hybrid' }
      }
    }
    const state = hasFailed && isCurrent(db, generation) ? 'failed' : status.semantic.state
    const found = await searchReadingEvidence(db, { query, scope, limit })
    return { ...found, semantic: { ...status.semantic, state }, mode: 'keyword' }
  }, signal)
  signal.throwIfAborted()
  return result
}

async function embedQuery(models: Models, model: InstalledModel, query: string, signal: AbortSignal) {
  const patience = AbortSignal.any([signal, AbortSignal.timeout(embeddingPatienceMs)])
  const embedded = await models.embed(model, { purpose: 'query', texts: [query] }, patience)
  if (!isSameModel(embedded, vectorModelOf(model)))
    throw new Error('Query embedding does not match the selected model')
  const isNormalized = model.manifest.vector.normalization === 'l2'
  assertReadingMemoryEmbeddingVectors(embedded.vectors, 1, embedded.dimension, isNormalized)
  return embedded.vectors
}
