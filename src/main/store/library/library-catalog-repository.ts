import type { StoreDatabase } from '#main/db/connection.ts'
import type { LibraryCatalogRequest, LibraryCatalogResult } from '#shared/library.ts'
import { readLibraryCounts, readUnfilteredCount } from './catalog-counts.ts'
import { readCatalogPage } from './catalog-page.ts'
import { canUseRecentTopKFastPath, readRecentCatalogPageFast } from './catalog-recent-page.ts'
import { normalizeCatalogRequest } from './catalog-request.ts'
import { hydrateCatalogCandidates } from './library-catalog-hydration.ts'

/** One page of the library grid. Synchronous throughout, so counts, page and tiles show one state. */
export function readLibraryCatalogRows(
  db: StoreDatabase,
  request: LibraryCatalogRequest,
): LibraryCatalogResult {
  const query = { ...normalizeCatalogRequest(request), counts: readLibraryCounts(db) }
  const unfilteredCount = readUnfilteredCount(db, query)
  const readPage = canUseRecentTopKFastPath(query) ? readRecentCatalogPageFast : readCatalogPage
  const { candidates, totalCount } = readPage(db, query, unfilteredCount)
  return {
    entities: hydrateCatalogCandidates(db, candidates),
    itemCounts: { ...query.counts.items },
    page: query.page,
    pageSize: query.pageSize,
    query: query.query,
    totalCount,
    unfilteredCount,
  }
}
