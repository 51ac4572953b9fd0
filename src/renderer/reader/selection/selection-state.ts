import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import type { ComposerRequest, HighlightChoice, SelectionAction } from '#renderer/reader/contract.ts'

export interface SelectionState {
  selectionAction: SelectionAction | null
  composer: ComposerRequest | null
  highlightChoice: HighlightChoice | null
  temporaryBoxes: readonly HighlightBox[]
}

export type Update<T> = T | ((current: T) => T)

export type SelectionEvent =
  | { type: 'selectionOpened'; action: SelectionAction; boxes: readonly HighlightBox[] }
  | { type: 'selectionChanged'; update: Update<SelectionAction | null> }
  | { type: 'boxesChanged'; update: Update<readonly HighlightBox[]> }
  | { type: 'highlightChoiceChanged'; update: Update<HighlightChoice | null> }
  | { type: 'composerOpened'; composer: ComposerRequest }
  | { type: 'composerCancelled' | 'selectionCleared' | 'annotationUiCleared' }

export const closedSelection: SelectionState = {
  selectionAction: null,
  composer: null,
  highlightChoice: null,
  temporaryBoxes: [],
}

const COMPOSER_RESERVE = 364
const FALLBACK_CANVAS_WIDTH = 360

export function selectionReducer(state: SelectionState, event: SelectionEvent): SelectionState {
  switch (event.type) {
    case 'selectionOpened':
      return { ...state, selectionAction: event.action, temporaryBoxes: event.boxes, composer: null }
    case 'selectionChanged':
      return changed(state, { selectionAction: resolve(event.update, state.selectionAction) })
    case 'boxesChanged':
      return changed(state, { temporaryBoxes: resolve(event.update, state.temporaryBoxes) })
    case 'highlightChoiceChanged':
      return changed(state, { highlightChoice: resolve(event.update, state.highlightChoice) })
    case 'composerOpened':
      return { ...state, composer: event.composer, selectionAction: null }
    case 'composerCancelled':
      return changed(state, { composer: null, selectionAction: null, temporaryBoxes: [] })
    case 'selectionCleared':
      return changed(state, { selectionAction: null, temporaryBoxes: [] })
    case 'annotationUiCleared':
      return changed(state, closedSelection)
  }
}

export function composerRequest(
  { x, y, anchor, rightToLeft }: SelectionAction,
  canvasWidth = 0,
): ComposerRequest {
  return {
    x: Math.min(x, Math.max(4, (canvasWidth || FALLBACK_CANVAS_WIDTH) - COMPOSER_RESERVE)),
    y,
    anchor,
    rightToLeft,
  }
}

function resolve<T extends object | null>(update: Update<T>, current: T): T {
  return typeof update === 'function' ? update(current) : update
}

function changed(state: SelectionState, changes: Partial<SelectionState>): SelectionState {
  const next = { ...state, ...changes }
  if (next.temporaryBoxes.length + state.temporaryBoxes.length === 0)
    next.temporaryBoxes = state.temporaryBoxes
  const same =
    next.selectionAction === state.selectionAction &&
    next.composer === state.composer &&
    next.highlightChoice === state.highlightChoice &&
    next.temporaryBoxes === state.temporaryBoxes
  return same ? state : next
}
