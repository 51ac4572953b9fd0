import { expect, it } from 'vitest'
import { annotationIdsAtHighlightPoint, mergeLineRects, type HighlightBox } from './highlight-boxes.ts'
import { buildHighlightSegments, highlightSegmentStyle } from './highlight-segments.ts'

function box(
  annotationId: string,
  left: number,
  right: number,
  fields: Partial<HighlightBox> = {},
): HighlightBox {
  return { id: '', annotationId, color: 'gold', top: 0, left, width: right - left, height: 30, ...fields }
}

it('joins the rectangles of a line and drops slivers', () => {
  const rect = (top: number, left: number, width = 10) => ({
    top,
    left,
    width,
    height: 20,
    right: left + width,
    bottom: top + 20,
  })
  expect(mergeLineRects([rect(0, 0), rect(3, 50), rect(2, 10), rect(0, 90, 1.5)])).toMatchObject([
    { top: 0, left: 0, width: 20, height: 22 },
    { top: 3, left: 50, width: 10, height: 20 },
  ])
})

it.each([
  [
    'overlapping highlights',
    [box('B', 50, 150), box('A', 0, 100)],
    ['0_0_A 0+50', '0_1_A_B 50+50', '0_2_B 100+50'],
  ],
  [
    'boxes that touch',
    [box('A', 0, 10), box('A', 10, 20), box('A', 20.5, 30)],
    ['0_0_A 0+20', '0_1_A 20.5+9.5'],
  ],
  [
    'lines of another top or height',
    [box('A', 0, 9), box('B', 0, 9, { height: 35 }), box('C', 0, 9, { top: 3 }), box('D', 0, 9, { top: 5 })],
    ['0_0_A_C 0+9', '1_0_B 0+9', '2_0_D 0+9'],
  ],
])('cuts %s into segments', (_name, boxes, expected) => {
  expect(buildHighlightSegments(boxes).map(({ id, left, width }) => `${id} ${left}+${width}`)).toEqual(
    expected,
  )
})

it('draws a colour and a dot for each contributor', () => {
  const stylesOf = (...contributors: string[]) =>
    buildHighlightSegments(contributors.map((contributorId, i) => box(`a${i}`, 0, 9, { contributorId }))).map(
      (segment) => highlightSegmentStyle(segment, false),
    )
  expect(stylesOf('me', 'me')).toMatchObject([{ '--highlight-line': 'gold', '--highlight-edge-size': '0px' }])
  expect(stylesOf('me', 'lin', 'bo')).toMatchObject([
    {
      '--highlight-line': 'linear-gradient(90deg, gold 0%, gold 50%, gold 100%)',
      '--highlight-edge-size': '22px',
      '--highlight-offset': '-4px',
    },
  ])
})

it('hits the highlights under a point, edges and padding included', () => {
  const boxes = [box('A', 0, 10), box('A', 5, 10), box('B', 11, 20)]
  expect(annotationIdsAtHighlightPoint(boxes, { x: 10, y: 30 })).toEqual(['A'])
  expect(annotationIdsAtHighlightPoint(boxes, { x: 10, y: 31 }, 1)).toEqual(['A', 'B'])
})
