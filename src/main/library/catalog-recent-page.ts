import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { ARTICLE_SOURCE_TYPES, type ArticleSourceType } from '#shared/sources/article-types.ts'
import { articleKind, type CatalogKind } from './catalog-kinds.ts'
import type { CatalogPage } from './catalog-page.ts'
import { isFiltered, type NormalizedCatalogRequest } from './catalog-request.ts'
import {
  candidateColumns,
  isPinned,
  newestFirst,
  notHiddenByScope,
  orderBySql,
  participatingKinds,
  requestParameters,
  rowToCatalogCandidate,
  sourceFilter,
  where,
  type CandidateRow,
  type CatalogQuery,
} from './catalog-sql.ts'

const maxFastPosition = 1000

export function canUseRecentTopKFastPath(request: NormalizedCatalogRequest): boolean {
  return (
    !isFiltered(request) &&
    request.sort === 'recent' &&
    request.scope.kind !== 'collection' &&
    request.offset + request.pageSize <= maxFastPosition
  )
}

/**
 * The view that the library opens with, without a pass over the library: a page lies within the pinned rows and
 * the newest few of each kind, which an index gives. SQLite merges them, so ties fall as in the full statement.
 */
export function readRecentCatalogPageFast(
  db: StoreDatabase,
  query: CatalogQuery,
  totalCount: number,
): CatalogPage {
  if (query.offset >= totalCount) return { candidates: [], totalCount }
  const rows = executorOf(db).all<CandidateRow>(recentPageStatement(query), requestParameters(query))
  return { candidates: rows.map(rowToCatalogCandidate), totalCount }
}

function recentPageStatement(query: CatalogQuery): string {
  const selects = participatingKinds(query).flatMap((kind) => [
    ...(query.counts.pins > 0 ? [pinnedRows(kind, query)] : []),
    ...indexedSourceGroups(kind, query).map((sources) => newestUnpinnedRows(kind, query, sources)),
  ])
  return `select * from (${selects.join(' union all ')}) ${orderBySql('recent')} limit @pageSize offset @offset`
}

/** An index orders the articles of one source by time, or all of them, but not those of two or three. */
function indexedSourceGroups(kind: CatalogKind, { articleSources }: CatalogQuery): ArticleSourceType[][] {
  const whole = kind !== articleKind || articleSources.length === ARTICLE_SOURCE_TYPES.length
  return whole ? [articleSources] : articleSources.map((source) => [source])
}

function pinnedRows(kind: CatalogKind, query: CatalogQuery): string {
  return `
    select ${candidateColumns(kind, '1')}
    from library_pins cross join ${kind.table} on target_kind = '${kind.name}' and ${kind.id} = target_id
    ${where(sourceFilter(kind, query.articleSources), notHiddenByScope(kind, query))}`
}

function newestUnpinnedRows(kind: CatalogKind, query: CatalogQuery, sources: ArticleSourceType[]): string {
  return `
    select * from (
      select ${candidateColumns(kind, '0')} from ${kind.table}
      ${where(sourceFilter(kind, sources), `not ${isPinned(kind, query)}`, notHiddenByScope(kind, query))}
      order by ${newestFirst} limit @offset + @pageSize)`
}
