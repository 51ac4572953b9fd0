import { expect, it } from 'vitest'
import { quoteAt } from '#core/reader/test-records.ts'
import { box } from '#renderer/reader/test-boxes.ts'
import {
  selectionAdjustmentAdjustedOffsets,
  selectionAdjustmentDraggingHandle,
} from './selection-adjustment.ts'
import { closedSelection, selectionReducer, type SelectionEvent } from './selection-state.ts'

const action = { x: 0, y: 0, anchor: quoteAt(0) }
const boxes = [box('selection', 0)]
const writing: SelectionEvent[] = [
  { type: 'selectionOpened', action, boxes },
  { type: 'composerOpened', composer: action },
]

it.each<[string, SelectionEvent[], object]>([
  [
    'keeps the text marked while a thought is written',
    [],
    { selectionAction: null, composer: action, temporaryBoxes: boxes },
  ],
  ['keeps the composer when the selection is cleared', [{ type: 'selectionCleared' }], { composer: action }],
  ['closes all when the composer is cancelled', [{ type: 'composerCancelled' }], closedSelection],
])('%s', (_, events, expected) => {
  expect([...writing, ...events].reduce(selectionReducer, closedSelection)).toMatchObject(expected)
})

it('stays the very same state when there is nothing to clear', () => {
  expect(selectionReducer(closedSelection, { type: 'selectionCleared' })).toBe(closedSelection)
})

it.each([
  ['start', 5, { startOffset: 5, endOffset: 20 }, 'start'],
  ['start', 25, { startOffset: 20, endOffset: 25 }, 'end'],
  ['end', 5, { startOffset: 5, endOffset: 10 }, 'start'],
  ['end', 10, null, 'end'],
] as const)(
  'follows the %s handle to offset %i, also past the other end',
  (handle, offset, span, following) => {
    const adjustment = { handle, startOffset: 10, endOffset: 20 }
    expect(selectionAdjustmentAdjustedOffsets(adjustment, offset)).toEqual(span)
    expect(selectionAdjustmentDraggingHandle(adjustment, offset)).toBe(following)
  },
)
