import { useEffect, useMemo, useReducer } from 'react'
import type { NavigationDirection, ReaderSearchModel } from '#renderer/reader/contract.ts'
import { initialSearchState, readerSearchReducer } from './search-state.ts'
import { createReaderSearch } from './text-search.ts'

export interface ReaderSearchOptions {
  scopeKey: string
  /** The reader is still building its text. */
  externalPreparing?: boolean
  pattern?: (query: string) => RegExp
}

const TYPING_PAUSE_MS = 220

/** The query, matches and active match of the search in one text. */
export function useReaderSearchNavigation(
  text: string,
  { scopeKey, externalPreparing = false, pattern }: ReaderSearchOptions,
) {
  const [state, dispatch] = useReducer(readerSearchReducer, scopeKey, initialSearchState)
  if (state.scopeKey !== scopeKey) dispatch({ type: 'scopeChanged', scopeKey })
  const { open, query, matchedQuery, activeMatchIndex } = state

  useEffect(() => {
    if (!query.trim()) return undefined
    const timer = setTimeout(() => dispatch({ type: 'queryMatched', query, scopeKey }), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [query, scopeKey])

  const find = useMemo(() => createReaderSearch(text, pattern), [pattern, text])
  const { limited, matches } = useMemo(() => find(matchedQuery), [find, matchedQuery])

  const navigate = (direction: NavigationDirection) =>
    dispatch({ type: 'matchNavigated', direction, total: matches.length })

  const search: ReaderSearchModel = {
    activeMatchIndex,
    limited,
    matches,
    open,
    preparing: query.trim() !== '' && (externalPreparing || matchedQuery !== query),
    query,
    onClose: () => dispatch({ type: 'searchClosed' }),
    onNextMatch: () => navigate('next'),
    onOpen: () => dispatch({ type: 'searchOpened' }),
    onPreviousMatch: () => navigate('previous'),
    onQueryChange: (next) => dispatch({ type: 'queryChanged', query: next }),
  }
  const activeMatch = matches[Math.min(activeMatchIndex, matches.length - 1)] ?? null
  return { activeMatch, search }
}
