import type { LibraryQuerySessionState } from '#renderer/app/state/library/query-session.ts'
import type { LibraryCatalogResult, LibraryCatalogType } from '#shared/library.ts'

export type LibraryEmptyReason = 'first-use' | 'collection' | 'no-match' | 'weread-setup'

const PAGER_LENGTH = 5

export function libraryEmptyReason(
  query: LibraryQuerySessionState,
  page: Pick<LibraryCatalogResult, 'unfilteredCount'>,
  weReadConfigured: boolean,
): LibraryEmptyReason {
  const wantsWeRead = query.selectedTypes.size === 1 && query.selectedTypes.has('weread')
  if (query.scope.kind === 'library' && wantsWeRead && !weReadConfigured) return 'weread-setup'
  // Doesn't check `query`, which may already be cleared while the empty result of the last search is still shown.
  if (page.unfilteredCount > 0) return 'no-match'
  if (query.scope.kind === 'library') return 'first-use'
  const narrowed = query.searchQuery.trim() || query.statusFilter !== 'all' || query.selectedTypes.size > 0
  return narrowed ? 'no-match' : 'collection'
}

/** The numbered pages of the pager, around the current one. */
export function pagerPages(page: number, pageCount: number): number[] {
  const length = Math.min(PAGER_LENGTH, pageCount)
  const start = Math.min(Math.max(1, page - Math.floor(length / 2)), pageCount - length + 1)
  return Array.from({ length }, (_, index) => start + index)
}

export function libraryTotalKey(selectedTypes: ReadonlySet<LibraryCatalogType>) {
  const [type, another] = selectedTypes
  return `library.total.${!type || another || type === 'text' ? 'all' : type}` as const
}
