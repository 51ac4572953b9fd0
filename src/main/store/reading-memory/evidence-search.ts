import type { ReadableDatabase } from '#main/db/handle.ts'
import {
  materializeReadingEvidence,
  projectReadingEvidenceThread,
} from '#core/reading-memory/evidence-projection.ts'
import { rankReadingEvidenceCandidates } from '#core/reading-memory/evidence-ranking.ts'
import { libraryReads } from '#main/store/reads.ts'
import { substringPattern } from '#main/db/search-text.ts'
import type { ReadingEvidenceSearchResult, ReadingMemoryScope } from '#shared/reading-memory-search.ts'
import type { ReadingEvidence } from '#shared/reading-memory.ts'
import { stringField } from '#shared/runtime-guards.ts'
import { normalizeArticleSourceType } from '#shared/sources/article-types.ts'
import { optionalText } from '#shared/stored-fields.ts'
import { scopeArticleFilter } from './evidence-scope.ts'
import { readingMemoryEvidenceProjectorVersion as projectorVersion } from './evidence-store.ts'
import { readReadingEvidenceProjectionStatus } from './projection-status.ts'
import { readStoredAnnotationThreadSources } from './thread-sources.ts'

/** A hit of an index, which may be out of date. */
export interface ReadingEvidenceCandidate {
  id: string
  articleId: string
  targetId: string
  sourceVersion: string
}

const defaultResultLimit = 12
const maximumResultLimit = 24
const candidateLimit = 40
const trigramLength = 3
/** Each trigram of a phrase costs the index a cursor; the rest of a long one is compared when materializing. */
const longestIndexedPhrase = 256

export function evidenceResultLimit(limit: number | undefined): number {
  return limit !== undefined && Number.isSafeInteger(limit) && limit >= 1
    ? Math.min(limit, maximumResultLimit)
    : defaultResultLimit
}

/** Finds evidence that holds the query as it stands. */
export async function searchReadingEvidence(
  db: ReadableDatabase,
  { query, scope, limit }: { query: string; scope: ReadingMemoryScope; limit?: number },
): Promise<Pick<ReadingEvidenceSearchResult, 'evidence' | 'projection'>> {
  const projection = await readReadingEvidenceProjectionStatus(db, scope)
  const candidates = await libraryReads.keywordCandidates(db, query, scope)
  const evidence = materializeReadingEvidenceCandidates(db, candidates, scope, query)
  return { evidence: rankReadingEvidenceCandidates(evidence, evidenceResultLimit(limit)), projection }
}

/** The best hits for a query, best first. */
export function selectKeywordCandidates(
  db: ReadableDatabase,
  query: string,
  scope: ReadingMemoryScope,
): ReadingEvidenceCandidate[] {
  const characters = Array.from(normalizeQuery(query)).slice(0, longestIndexedPhrase)
  if (characters.length === 0) return []
  const text = characters.join('')
  const form =
    characters.length >= trigramLength
      ? {
          from: 'reading_memory_evidence_fts f cross join reading_memory_evidence_entries e on e.fts_key = f.rowid',
          match: 'reading_memory_evidence_fts match ?',
          value: `"${text.replaceAll('"', '""')}"`,
          rank: 'bm25(reading_memory_evidence_fts),',
        }
      : {
          from: 'reading_memory_evidence_entries e',
          match: `e.search_text like ? escape '\\'`,
          value: substringPattern(text),
          rank: '',
        }
  const inScope = scopeArticleFilter(scope, 'entry')
  return db.all(
    `select e.id, e.article_id as articleId, e.target_id as targetId, e.source_version as sourceVersion
     from ${form.from}
     cross join reading_memory_evidence_receipts r on r.target_type = e.target_type and r.target_id = e.target_id
       and r.article_id = e.article_id and r.source_version = e.source_version
       and r.projector_version = e.projector_version
     left join reading_memory_projection_jobs j on j.target_type = e.target_type and j.target_id = e.target_id
     where ${form.match} and ${inScope.sql}
       and (j.target_id is null or (j.operation = 'upsert' and j.source_version = e.source_version))
     order by e.projector_version = ? desc, e.is_judgment desc, e.is_user_authored desc, ${form.rank}
       e.source_updated_at desc, e.article_id, e.id
     limit ${candidateLimit}`,
    form.value,
    ...inScope.values,
    projectorVersion,
  )
}

/**
 * The evidence that the candidates still stand for, built from the stored threads and in the same order. What
 * has changed, left the scope or does not hold the `query` is dropped.
 */
export function materializeReadingEvidenceCandidates(
  db: ReadableDatabase,
  candidates: readonly ReadingEvidenceCandidate[],
  scope: ReadingMemoryScope,
  query = '',
): ReadingEvidence[] {
  if (candidates.length === 0) return []
  const articles = readArticlesInScope(
    db,
    candidates.map(({ articleId }) => articleId),
    scope,
  )
  const threads = new Map(
    readStoredAnnotationThreadSources(
      db,
      candidates.map(({ targetId }) => targetId),
    ).map((thread) => [
      thread.targetId,
      { ...thread, entries: projectReadingEvidenceThread({ ...thread, projectorVersion }) },
    ]),
  )
  const wanted = comparable(query)

  return candidates.flatMap(({ id, articleId, targetId, sourceVersion }) => {
    const [thread, article] = [threads.get(targetId), articles.get(articleId)]
    if (!article || thread?.articleId !== articleId || thread.sourceVersion !== sourceVersion) return []
    const projected = thread.entries.find((entry) => entry.id === id)
    if (!projected || !comparable(projected.searchText).includes(wanted)) return []
    return materializeReadingEvidence({ ...thread, projected, article }) ?? []
  })
}

/** Of evidence that was read earlier, what is still so. */
export function revalidateReadingMemoryEvidence(
  db: ReadableDatabase,
  evidence: readonly ReadingEvidence[],
  scope: ReadingMemoryScope,
): ReadingEvidence[] {
  const candidates = evidence.map(({ id, source, location, sourceVersion }) => ({
    id,
    articleId: source.ref.id,
    targetId: location.annotationId,
    sourceVersion,
  }))
  return materializeReadingEvidenceCandidates(db, candidates, scope)
}

export function readArticlesInScope(db: ReadableDatabase, ids: string[], scope: ReadingMemoryScope) {
  const inScope = scopeArticleFilter(scope, 'article')
  const rows = db.all<{ id: string; sourceType: unknown; title: unknown; byline: unknown }>(
    `select item.id, item.source_type as sourceType, item.title, item.byline from articles item
     where item.id in (select value from json_each(?)) and ${inScope.sql}`,
    JSON.stringify(ids),
    ...inScope.values,
  )
  return new Map(
    rows.map(({ id, sourceType, title, byline }) => [
      id,
      {
        id,
        sourceType: normalizeArticleSourceType(sourceType),
        title: stringField(title),
        byline: optionalText(byline),
      },
    ]),
  )
}

/** U+0000 would end a full-text phrase early. */
function normalizeQuery(query: string): string {
  return query.replaceAll('\0', '').trim().normalize('NFC')
}

function comparable(text: string): string {
  return normalizeQuery(text).toLowerCase()
}
