import { useMemo, useReducer } from 'react'

interface PanelsState {
  articleId: string
  statusMessage: string
  tocOpen: boolean
}

type PanelsEvent =
  | { type: 'articleOpened'; articleId: string }
  | { type: 'statusChanged'; message: string }
  | { type: 'tocClosed' | 'tocToggled' }

function closedPanels(articleId: string): PanelsState {
  return { articleId, statusMessage: '', tocOpen: false }
}

export function sourceReaderPanelsReducer(state: PanelsState, event: PanelsEvent): PanelsState {
  switch (event.type) {
    case 'articleOpened':
      return closedPanels(event.articleId)
    case 'statusChanged':
      return state.statusMessage === event.message ? state : { ...state, statusMessage: event.message }
    case 'tocClosed':
      return state.tocOpen ? { ...state, tocOpen: false } : state
    case 'tocToggled':
      return { ...state, tocOpen: !state.tocOpen }
  }
}

export function useSourceReaderPanels(articleId: string) {
  const [state, dispatch] = useReducer(sourceReaderPanelsReducer, articleId, closedPanels)
  if (state.articleId !== articleId) dispatch({ type: 'articleOpened', articleId })
  const operations = useMemo(
    () => ({
      closeToc: () => dispatch({ type: 'tocClosed' }),
      setStatusMessage: (message: string) => dispatch({ type: 'statusChanged', message }),
      toggleToc: () => dispatch({ type: 'tocToggled' }),
    }),
    [],
  )
  return { ...state, ...operations }
}
