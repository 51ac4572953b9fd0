import type { ReadableDatabase } from '#main/db/handle.ts'
import { pageClause } from '#main/db/paging.ts'
import { articleKind, type CatalogKind } from './catalog-kinds.ts'
import type { CatalogPage } from './catalog-page.ts'
import { isFiltered, type NormalizedCatalogRequest } from './catalog-request.ts'
import {
  candidateColumns,
  isPinned,
  newestFirst,
  notHiddenByScope,
  participatingKinds,
  requestParameters,
  rowToCatalogCandidate,
  sourceFilter,
  where,
  type CandidateRow,
  type CatalogQuery,
  type Condition,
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
 * The view that the library opens with, without a pass over the library: the pinned rows, then the others as their
 * indexes order them by time. SQLite merges the kinds, so ties fall as in the full statement.
 */
export function readRecentCatalogPageFast(
  db: ReadableDatabase,
  query: CatalogQuery,
  totalCount: number,
): CatalogPage {
  if (query.offset >= totalCount) return { candidates: [], totalCount }
  const statements = statementsFor(query)
  const read = (statement: string, offset: number, pageSize: number) =>
    db.all<CandidateRow>(statement, { ...requestParameters(query), offset, pageSize })

  const pinned = query.counts.pins > 0 ? read(statements.pinned, 0, query.offset + query.pageSize) : []
  const rows = pinned.slice(query.offset)
  rows.push(
    ...read(statements.unpinned, Math.max(0, query.offset - pinned.length), query.pageSize - rows.length),
  )
  return { candidates: rows.map(rowToCatalogCandidate), totalCount }
}

function statementsFor(query: CatalogQuery): { pinned: string; unpinned: string } {
  const kinds = participatingKinds(query)
  const merged = (selects: string[]) => `${selects.join(' union all ')} order by ${newestFirst} ${pageClause}`
  return {
    pinned: merged(kinds.map((kind) => pinnedRows(kind, query))),
    unpinned: merged(kinds.flatMap((kind) => unpinnedRows(kind, query))),
  }
}

function pinnedRows(kind: CatalogKind, query: CatalogQuery): string {
  return `
    select ${candidateColumns(kind, '1')}
    from library_pins cross join ${kind.table} on target_kind = '${kind.name}' and ${kind.id} = target_id
    ${where(sourceFilter(kind, query.articleSources), notHiddenByScope(kind, query))}`
}

/** An index orders the articles of one source by time, or all of them, but not those of two or three. */
function unpinnedRows(kind: CatalogKind, query: CatalogQuery): string[] {
  const select = (from: string, source?: Condition) => `
    select ${candidateColumns(kind, '0')} from ${from}
    ${where(source, `not ${isPinned(kind, query)}`, notHiddenByScope(kind, query))}`
  if (kind !== articleKind) return [select(kind.table)]
  // Named, because without any condition the planner would rather sort the whole table.
  return sourceFilter(kind, query.articleSources)
    ? query.articleSources.map((source) =>
        select('articles indexed by articles_recent', sourceFilter(kind, [source])),
      )
    : [select('articles indexed by articles_updated')]
}
