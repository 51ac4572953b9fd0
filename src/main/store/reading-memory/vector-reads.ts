import type { ReadableDatabase } from '#main/db/handle.ts'
import { readsInWorker } from '#main/store/reads.ts'
import { libraryScope } from '#shared/reading-memory-search.ts'
import type { ReadingMemoryScope, ReadingMemorySemanticStatus } from '#shared/reading-memory-search.ts'
import { scopeArticleFilter } from './evidence-scope.ts'
import type { ReadingEvidenceCandidate } from './evidence-search.ts'
import { polledRead, withCost } from './polled-read.ts'
import { selectProjectionStatus } from './projection-status.ts'
import {
  candidateColumns,
  decodeVector,
  hasVector,
  isCurrentEntry,
  isVectorOfEntry,
  modelParameters,
  vectorsTable,
} from './vector-rows.ts'
import type { ReadingEvidenceVectorRow, Stored, VectorModel } from './vector-rows.ts'

export interface UnembeddedEntry extends ReadingEvidenceCandidate {
  projectorVersion: string
  searchText: string
}

/** The rowids of up to 256 vectors as a JSON array, which is cheap to hand between threads. */
export type VectorPage = string

type Coverage = ReadingMemorySemanticStatus['coverage']

const pageSize = 256
/** Searches share the reading worker, and wait for one such stretch at most. */
const entriesPerWalk = 10_000

/**
 * The next entries without a vector, within one stretch of the library. `walkedTo` is where that stretch ends,
 * unless it is the last.
 */
export function selectMissingVectors(
  db: ReadableDatabase,
  { afterId, limit, ...model }: VectorModel & { afterId: string; limit: number },
): { entries: UnembeddedEntry[]; walkedTo?: string } {
  const last = db.get<{ id: string }>(
    `select id from reading_memory_evidence_entries where id > ? order by id limit 1 offset ${entriesPerWalk - 1}`,
    afterId,
  )
  const entries = db.all<UnembeddedEntry>(
    `select ${candidateColumns}, e.projector_version as projectorVersion, e.search_text as searchText
     from reading_memory_evidence_entries e
     where e.id > @afterId ${last ? 'and e.id <= @id' : ''} and iif(${hasVector}, 0, ${isCurrentEntry})
     order by e.id limit @limit`,
    { ...modelParameters(model), ...last, afterId, limit },
  )
  return { entries, walkedTo: last?.id }
}

export function selectVectorCoverage(db: ReadableDatabase, model: VectorModel, scope: ReadingMemoryScope) {
  const inScope = scopeArticleFilter(scope, 'entry')
  return withCost(
    () =>
      db.get<Coverage>(
        `select count(*) filter (where ${hasVector}) as indexedEntryCount, count(*) as eligibleEntryCount
         from reading_memory_evidence_entries e where ${inScope.sql} and ${isCurrentEntry}`,
        modelParameters(model),
        ...inScope.values,
      ) ?? { indexedEntryCount: 0, eligibleEntryCount: 0 },
  )
}

export function selectIsLibraryEmbedded(db: ReadableDatabase, model: VectorModel): boolean {
  if (selectProjectionStatus(db, libraryScope).value.state !== 'available') return false
  const { indexedEntryCount, eligibleEntryCount } = selectVectorCoverage(db, model, libraryScope).value
  return indexedEntryCount === eligibleEntryCount
}

/** The library is walked from its vectors; a smaller scope from its articles, or it would cost as much. */
function scopeVectors(scope: ReadingMemoryScope) {
  const entries = 'reading_memory_evidence_entries e'
  const from =
    scope.kind === 'library'
      ? `${vectorsTable} cross join ${entries}`
      : `${entries} cross join ${vectorsTable}`
  const { sql, values } = scopeArticleFilter(scope, 'entry')
  return { sql: `from ${from} where ${sql} and ${isVectorOfEntry}`, values }
}

export function selectHasVectors(
  db: ReadableDatabase,
  model: VectorModel,
  scope: ReadingMemoryScope,
): boolean {
  const { sql, values } = scopeVectors(scope)
  const statement = `select 1 ${sql} and ${isCurrentEntry} limit 1`
  return db.get(statement, modelParameters(model), ...values) !== undefined
}

/** Lists the scope's vectors in the order of their entries' ids. */
export function selectVectorPages(
  db: ReadableDatabase,
  model: VectorModel,
  scope: ReadingMemoryScope,
): VectorPage[] {
  const { sql, values } = scopeVectors(scope)
  const from = scope.kind === 'library' ? `from ${vectorsTable} where v.model_version = @modelVersion` : sql
  const ids = db.values(`select v.rowid ${from} order by v.evidence_id`, modelParameters(model), ...values)
  return Array.from({ length: Math.ceil(ids.length / pageSize) }, (_, page) =>
    JSON.stringify(ids.slice(page * pageSize, (page + 1) * pageSize)),
  )
}

/** Several look-ups for each entry: too slow for the event loop in all but the smallest libraries. */
export const readReadingMemoryVectorCoverage = polledRead(readsInWorker.vectorCoverage)

/** Those vectors of a page that still stand for their entry, in the page's order. */
export function readReadingMemoryVectorChunk(
  db: ReadableDatabase,
  model: VectorModel,
  page: VectorPage,
): ReadingEvidenceVectorRow[] {
  return db
    .all<Stored<ReadingEvidenceVectorRow>>(
      `select ${candidateColumns}, v.vector from json_each(@page) listed
       cross join reading_memory_evidence_vectors v on v.rowid = listed.value
       cross join reading_memory_evidence_entries e on ${isVectorOfEntry}
       where ${isCurrentEntry}`,
      { ...modelParameters(model), page },
    )
    .map((row) => ({ ...row, vector: decodeVector(row.vector) }))
}
