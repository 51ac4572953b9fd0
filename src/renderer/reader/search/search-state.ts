import type { NavigationDirection } from '#renderer/reader/contract.ts'

export interface ReaderSearchState {
  scopeKey: string
  open: boolean
  query: string
  /** The query that the shown matches belong to; it follows `query` once typing pauses. */
  matchedQuery: string
  activeMatchIndex: number
}

export type ReaderSearchEvent =
  | { type: 'queryChanged'; query: string }
  | { type: 'queryMatched'; query: string; scopeKey: string }
  | { type: 'matchNavigated'; direction: NavigationDirection; total: number }
  | { type: 'scopeChanged'; scopeKey: string }
  | { type: 'searchOpened' | 'searchClosed' }

export function initialSearchState(scopeKey: string): ReaderSearchState {
  return { scopeKey, open: false, query: '', matchedQuery: '', activeMatchIndex: 0 }
}

export function readerSearchReducer(state: ReaderSearchState, event: ReaderSearchEvent): ReaderSearchState {
  switch (event.type) {
    case 'queryChanged': {
      const typed = { ...state, query: event.query }
      return event.query.trim() ? typed : withMatchedQuery(typed, event.query)
    }
    case 'queryMatched':
      return event.scopeKey === state.scopeKey ? withMatchedQuery(state, event.query) : state
    case 'matchNavigated': {
      const { direction, total } = event
      if (total === 0) return state
      const current = Math.min(state.activeMatchIndex, total - 1)
      return { ...state, activeMatchIndex: (current + (direction === 'next' ? 1 : total - 1)) % total }
    }
    case 'scopeChanged':
      return initialSearchState(event.scopeKey)
    case 'searchOpened':
      return state.open ? state : { ...state, open: true }
    case 'searchClosed':
      return state.open ? { ...state, open: false } : state
  }
}

function withMatchedQuery(state: ReaderSearchState, matchedQuery: string): ReaderSearchState {
  return matchedQuery === state.matchedQuery ? state : { ...state, matchedQuery, activeMatchIndex: 0 }
}
