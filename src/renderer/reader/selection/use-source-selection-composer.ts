import { useMemo, useReducer } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'
import { composerDraft, dropComposerDraft } from '#renderer/reader/composer/composer-draft.ts'
import type { ElementRef, HighlightChoice, SelectionAction } from '#renderer/reader/contract.ts'
import {
  closedSelection,
  composerRequest,
  selectionReducer,
  type SelectionState,
  type Update,
} from './selection-state.ts'

interface SelectionOperations {
  /** Does nothing while the composer holds text. */
  openSelectionAction: (action: SelectionAction, boxes: readonly HighlightBox[]) => void
  setSelectionAction: (update: Update<SelectionAction | null>) => void
  setTemporaryBoxes: (update: Update<readonly HighlightBox[]>) => void
  setHighlightChoice: (update: Update<HighlightChoice | null>) => void
  /** The selection stays marked while its thought is written. */
  openComposer: (action: SelectionAction) => void
  cancelComposer: () => void
  /** Leaves an open composer alone. */
  clearSelection: () => void
  /** Leaves a composer alone that holds text. */
  clearAnnotationUiState: () => void
  copySelection: (action: SelectionAction) => Promise<void>
  /** Copies through the shown menu, with its feedback. */
  requestSelectionCopy: () => void
}

export type SourceSelectionComposer = SelectionState & SelectionOperations

/** The selection menu, composer and highlight choice of one reader. */
export function useSourceSelectionComposer({
  articleId,
  canvasRef,
  onRequestSelectionCopy,
}: {
  articleId: string
  canvasRef: ElementRef
  onRequestSelectionCopy: () => void
}): SourceSelectionComposer {
  const [state, dispatch] = useReducer(selectionReducer, {
    ...closedSelection,
    composer: composerDraft(articleId)?.request ?? null,
  })
  const operations = useMemo(
    (): SelectionOperations => ({
      openSelectionAction(action, boxes) {
        if (!composerDraft(articleId)) dispatch({ type: 'selectionOpened', action, boxes })
      },
      setSelectionAction: (update) => dispatch({ type: 'selectionChanged', update }),
      setTemporaryBoxes: (update) => dispatch({ type: 'boxesChanged', update }),
      setHighlightChoice: (update) => dispatch({ type: 'highlightChoiceChanged', update }),
      openComposer: (action) =>
        dispatch({
          type: 'composerOpened',
          composer: composerRequest(action, canvasRef.current?.clientWidth),
        }),
      cancelComposer() {
        dropComposerDraft(articleId)
        dispatch({ type: 'composerCancelled' })
      },
      clearSelection: () => dispatch({ type: 'selectionCleared' }),
      clearAnnotationUiState: () =>
        dispatch(
          composerDraft(articleId)
            ? { type: 'highlightChoiceChanged', update: null }
            : { type: 'annotationUiCleared' },
        ),
      copySelection: (action) => navigator.clipboard.writeText(action.anchor.exact),
      requestSelectionCopy: onRequestSelectionCopy,
    }),
    [articleId, canvasRef, onRequestSelectionCopy],
  )

  // The reader draws its selection itself, so the browser finds nothing to copy.
  useEventListener(window, 'copy', (event) => {
    const marked = state.selectionAction ?? state.composer
    if (!marked || hasOwnSelection(event.target)) return
    event.preventDefault()
    event.clipboardData?.setData('text/plain', marked.anchor.exact)
    onRequestSelectionCopy()
  })

  return useMemo(() => ({ ...state, ...operations }), [state, operations])
}

function hasOwnSelection(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)
    return target.selectionStart !== target.selectionEnd
  return window.getSelection()?.isCollapsed === false
}
