import { getSqliteExecutor } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import type { StoreDatabase } from '#main/db/handle.ts'
import { inReadingWorker } from '#main/db/reading-worker.ts'
import { wholeLibraryRead } from '#main/store/large-library.ts'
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

export function selectMissingVectors(
  db: StoreDatabase,
  { afterId, limit, ...model }: VectorModel & { afterId: string; limit: number },
): { entries: UnembeddedEntry[]; walkedTo?: string } {
  const executor = executorOf(db)
  const last = executor.get<{ id: string }>(
    `select id from reading_memory_evidence_entries where id > ? order by id limit 1 offset ${entriesPerWalk - 1}`,
    afterId,
  )
  const entries = executor.all<UnembeddedEntry>(
    `select ${candidateColumns}, e.projector_version as projectorVersion, e.search_text as searchText
     from reading_memory_evidence_entries e
     where e.id > @afterId ${last ? 'and e.id <= @id' : ''} and iif(${hasVector}, 0, ${isCurrentEntry})
     order by e.id limit @limit`,
    { ...modelParameters(model), ...last, afterId, limit },
  )
  return { entries, walkedTo: last?.id }
}

export function selectVectorCoverage(db: StoreDatabase, model: VectorModel, scope: ReadingMemoryScope) {
  const inScope = scopeArticleFilter(scope, 'entry')
  return withCost(
    () =>
      executorOf(db).get<Coverage>(
        `select count(*) filter (where ${hasVector}) as indexedEntryCount, count(*) as eligibleEntryCount
         from reading_memory_evidence_entries e where ${inScope.sql} and ${isCurrentEntry}`,
        modelParameters(model),
        ...inScope.values,
      ) ?? { indexedEntryCount: 0, eligibleEntryCount: 0 },
  )
}

export function selectIsLibraryEmbedded(db: StoreDatabase, model: VectorModel): boolean {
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

export function selectHasVectors(db: StoreDatabase, model: VectorModel, scope: ReadingMemoryScope): boolean {
  const { sql, values } = scopeVectors(scope)
  const statement = `select 1 ${sql} and ${isCurrentEntry} limit 1`
  return executorOf(db).get(statement, modelParameters(model), ...values) !== undefined
}

export function selectVectorPages(
  db: StoreDatabase,
  model: VectorModel,
  scope: ReadingMemoryScope,
): VectorPage[] {
  const { sql, values } = scopeVectors(scope)
  const from = scope.kind === 'library' ? `from ${vectorsTable} where v.model_version = @modelVersion` : sql
  const ids = db.$client
    .prepare(`select v.rowid ${from} order by v.evidence_id`)
    .pluck()
    .all(modelParameters(model), ...values)
  return Array.from({ length: Math.ceil(ids.length / pageSize) }, (_, page) =>
    JSON.stringify(ids.slice(page * pageSize, (page + 1) * pageSize)),
  )
}

/**
 * The next entries without a vector, within one stretch of the library. `walkedTo` is where that stretch ends,
 * unless it is the last. Here and below, the caller holds a lease.
 */
export const readMissingReadingMemoryVectors = wholeLibraryRead(import.meta.url, selectMissingVectors)

/** Several look-ups for each entry: too slow for the event loop in all but the smallest libraries. */
export const readReadingMemoryVectorCoverage = polledRead(
  inReadingWorker(import.meta.url, selectVectorCoverage),
)

export const readIsLibraryEmbedded = inReadingWorker(import.meta.url, selectIsLibraryEmbedded)

export const hasReadingMemoryVectors = wholeLibraryRead(import.meta.url, selectHasVectors)

/** Lists the scope's vectors in the order of their entries' ids. */
export const readReadingMemoryVectorPages = wholeLibraryRead(import.meta.url, selectVectorPages)

/** Those vectors of a page that still stand for their entry, in the page's order. */
export function readReadingMemoryVectorChunk(
  model: VectorModel,
  page: VectorPage,
): ReadingEvidenceVectorRow[] {
  return getSqliteExecutor()
    .all<Stored<ReadingEvidenceVectorRow>>(
      `select ${candidateColumns}, v.vector from json_each(@page) listed
       cross join reading_memory_evidence_vectors v on v.rowid = listed.value
       cross join reading_memory_evidence_entries e on ${isVectorOfEntry}
       where ${isCurrentEntry}`,
      { ...modelParameters(model), page },
    )
    .map((row) => ({ ...row, vector: decodeVector(row.vector) }))
}
