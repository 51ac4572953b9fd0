import { useMemo, useReducer } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import type { ElementRef, HighlightChoice, SelectionAction } from '#renderer/reader/contract.ts'
import {
  closedSelection,
  composerRequest,
  selectionReducer,
  type SelectionState,
  type Update,
} from './selection-state.ts'

interface SelectionOperations {
  openSelectionAction: (action: SelectionAction, boxes: readonly HighlightBox[]) => void
  setSelectionAction: (update: Update<SelectionAction | null>) => void
  setTemporaryBoxes: (update: Update<readonly HighlightBox[]>) => void
  setHighlightChoice: (update: Update<HighlightChoice | null>) => void
  /** The selection stays marked while its thought is written. */
  openComposer: (action: SelectionAction) => void
  cancelComposer: () => void
  /** Leaves an open composer alone. */
  clearSelection: () => void
  clearAnnotationUiState: () => void
  copySelection: (action: SelectionAction) => Promise<void>
  /** Copies through the shown menu, with its feedback. */
  requestSelectionCopy: () => void
}

export type SourceSelectionComposer = SelectionState & SelectionOperations

/** The selection menu, composer and highlight choice of one reader. */
export function useSourceSelectionComposer({
  canvasRef,
  onRequestSelectionCopy,
}: {
  canvasRef: ElementRef
  onRequestSelectionCopy: () => void
}): SourceSelectionComposer {
  const [state, dispatch] = useReducer(selectionReducer, closedSelection)
  const operations = useMemo(
    (): SelectionOperations => ({
      openSelectionAction: (action, boxes) => dispatch({ type: 'selectionOpened', action, boxes }),
      setSelectionAction: (update) => dispatch({ type: 'selectionChanged', update }),
      setTemporaryBoxes: (update) => dispatch({ type: 'boxesChanged', update }),
      setHighlightChoice: (update) => dispatch({ type: 'highlightChoiceChanged', update }),
      openComposer: (action) =>
        dispatch({
          type: 'composerOpened',
          composer: composerRequest(action, canvasRef.current?.clientWidth),
        }),
      cancelComposer: () => dispatch({ type: 'composerCancelled' }),
      clearSelection: () => dispatch({ type: 'selectionCleared' }),
      clearAnnotationUiState: () => dispatch({ type: 'annotationUiCleared' }),
      copySelection: (action) => navigator.clipboard.writeText(action.anchor.exact),
      requestSelectionCopy: onRequestSelectionCopy,
    }),
    [canvasRef, onRequestSelectionCopy],
  )
  return useMemo(() => ({ ...state, ...operations }), [state, operations])
}
