import type { ReadableDatabase } from '#main/db/handle.ts'
import { libraryReads } from '#main/store/reads.ts'
import type { LibraryCatalogRequest, LibraryCatalogResult } from '#shared/library.ts'
import { readLibraryCounts, readUnfilteredCount } from './catalog-counts.ts'
import { readCatalogPage } from './catalog-page.ts'
import { canUseRecentTopKFastPath, readRecentCatalogPageFast } from './catalog-recent-page.ts'
import { normalizeCatalogRequest } from './catalog-request.ts'
import { hydrateCatalogCandidates } from './library-catalog-hydration.ts'

/** One page of the library grid, without a pass over the library where an index gives it. */
export async function listLibraryCatalog(
  db: ReadableDatabase,
  request: LibraryCatalogRequest,
): Promise<LibraryCatalogResult> {
  const isByIndex = canUseRecentTopKFastPath(normalizeCatalogRequest(request))
  return isByIndex ? readLibraryCatalog(db, request) : libraryReads.catalog(db, request)
}

/** One page of the library grid. Synchronous throughout, so counts, page and tiles show one state. */
export function readLibraryCatalog(
  db: ReadableDatabase,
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
