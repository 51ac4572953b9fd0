import { useDeferredValue } from 'react'
import type { LibraryCatalogResult } from '#shared/library.ts'

/** The hits of a new search are drawn in the background, so that the next key need not wait for their cards. */
export function useShownResult(result: LibraryCatalogResult | null, listId: string) {
  const drawn = useDeferredValue(result)
  const isSameList = useDeferredValue(listId) === listId
  return isSameList && drawn && result && drawn.query !== result.query ? drawn : result
}
