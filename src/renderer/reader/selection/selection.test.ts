import { expect, it } from 'vitest'
import { quoteAt } from '#core/reader/test-records.ts'
import { box } from '#renderer/reader/test-boxes.ts'
import {
  selectionAdjustmentAdjustedOffsets,
  selectionAdjustmentDraggingHandle,
} from './selection-adjustment.ts'
import {
  cancelledComposer,
  clearedPopups,
  closedSelection,
  openedComposer,
  openedSelection,
} from './selection-state.ts'

const action = { x: 0, y: 0, anchor: quoteAt(0) }
const boxes = [box('selection', 0)]
const marked = { ...closedSelection, ...openedSelection(closedSelection, action, boxes) }
const writing = { ...marked, ...openedComposer(action), thought: 'Why?' }

it.each<[string, object, object]>([
  ['keeps the text marked while a thought is written', {}, { selectionAction: null, temporaryBoxes: boxes }],
  ['keeps a begun thought when something else is selected', openedSelection(writing, action, []), writing],
  ['keeps a begun thought when a note is opened', clearedPopups(writing), writing],
  [
    'closes an empty composer when a note is opened',
    clearedPopups({ ...writing, thought: ' ' }),
    closedSelection,
  ],
  ['closes all when the composer is cancelled', cancelledComposer, closedSelection],
])('%s', (_, change, expected) => {
  expect({ ...writing, ...change }).toMatchObject(expected)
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
