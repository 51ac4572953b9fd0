import { useEffect, useMemo, useReducer } from 'react'
import type { NavigationDirection, ReaderSearchModel } from '#renderer/reader/contract.ts'
import { initialSearchState, readerSearchReducer } from './search-state.ts'
import { createReaderSearch } from './text-search.ts'

export interface ReaderSearchOptions {
  scopeKey: string
  caseSensitive?: boolean
  debounceMs?: number
  /** The reader is still building its text. */
  externalPreparing?: boolean
  limit?: number
  onClose?: () => void
}

/** The query, matches and active match of the search in one text. */
export function useReaderSearchNavigation(
  text: string,
  {
    scopeKey,
    caseSensitive,
    debounceMs = 220,
    externalPreparing = false,
    limit,
    onClose,
  }: ReaderSearchOptions,
) {
  const [state, dispatch] = useReducer(readerSearchReducer, scopeKey, initialSearchState)
  if (state.scopeKey !== scopeKey) dispatch({ type: 'scopeChanged', scopeKey })
  const { open, query, matchedQuery, activeMatchIndex } = state

  useEffect(() => {
    if (!query.trim()) return undefined
    const timer = setTimeout(() => dispatch({ type: 'queryMatched', query, scopeKey }), debounceMs)
    return () => clearTimeout(timer)
  }, [query, scopeKey, debounceMs])

  const find = useMemo(() => createReaderSearch(text, caseSensitive), [text, caseSensitive])
  const { limited, matches } = useMemo(() => find(matchedQuery, { limit }), [find, matchedQuery, limit])

  const navigate = (direction: NavigationDirection) =>
    dispatch({ type: 'matchNavigated', direction, total: matches.length })
  function leave(type: 'searchClosed' | 'searchReset') {
    dispatch({ type })
    onClose?.()
  }

  const search: ReaderSearchModel = {
    activeMatchIndex,
    limited,
    matches,
    open,
    preparing: query.trim() !== '' && (externalPreparing || matchedQuery !== query),
    query,
    onClose: () => leave('searchClosed'),
    onNextMatch: () => navigate('next'),
    onOpen: () => dispatch({ type: 'searchOpened' }),
    onPreviousMatch: () => navigate('previous'),
    onQueryChange: (next) => dispatch({ type: 'queryChanged', query: next }),
  }
  const activeMatch = matches[Math.min(activeMatchIndex, matches.length - 1)] ?? null
  return { activeMatch, resetSearch: () => leave('searchReset'), search }
}
