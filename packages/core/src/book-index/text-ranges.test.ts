import { expect, it } from 'vitest'
import { createTextAnchor } from '#shared/text-anchor.ts'
import {
  anchorTextRange,
  createMergedReadingContextRangeLookup,
  isTextRangeWithinVisibleRanges,
  mergeReadingContextTextRanges,
} from './text-ranges.ts'

const range = (textStart: number, textEnd: number) => ({ textStart, textEnd })

it('merges ranges that touch, ignores invalid ones and leaves its input alone', () => {
  const input = [
    range(5, 9),
    { ...range(0, 5), id: 'first' },
    range(20, 30),
    range(25, 26),
    range(12, 12),
    range(1, NaN),
  ]
  const before = structuredClone(input)
  expect(mergeReadingContextTextRanges(input)).toEqual([{ ...range(0, 9), id: 'first' }, range(20, 30)])
  expect(input).toEqual(before)
})

it.each([
  [null, null, true],
  [range(3, 7), [], false],
  [range(3, 7), [range(5, 10), range(0, 5)], true],
  [range(3, 7), [range(0, 5), range(6, 10)], false],
  [range(3, 3), [range(0, 5)], false],
])('tells whether %j lies within %j', (target, visible, expected) => {
  expect(isTextRangeWithinVisibleRanges(target, visible)).toBe(expected)
})

it('cuts a range down to its visible pieces', () => {
  const lookup = createMergedReadingContextRangeLookup([range(10, 20), range(30, 40)])
  expect(lookup.intersections(range(15, 35))).toEqual([range(15, 20), range(30, 35)])
  expect(lookup.intersections(range(20, 30))).toEqual([])
})

it("prefers an anchor's offsets in the book", () => {
  const anchor = createTextAnchor('0123456789', 5, 9)
  expect(anchorTextRange({ ...anchor, textStartInBook: 105, textEndInBook: 109 })).toEqual(range(105, 109))
  expect(anchorTextRange({ ...anchor, end: 5 })).toBeNull()
})
