import { expect, test } from 'vitest'
import { createArticleTextIndex } from '#core/articles/text-index.ts'
import { parseTextFile } from './text-file.ts'

test.for<[string, object, string[]]>([
  [
    'a web page',
    {
      text: 'Tides.HighLow6.12.8\nif a:\n  b\n\n  cF=mr3',
      lineStarts: [6, 10, 13, 16, 34],
      cellStarts: [10, 16],
      listings: [{ start: 20, end: 34 }],
      formulas: [{ start: 34, end: 39, source: 'F=m/r^3' }],
    },
    ['b1 Tides.', 'b2 High | Low\n6.1 | 2.8\nif a:\n  b', 'b3 \n  c\nF=m/r^3'],
  ],
  [
    'a book',
    {
      text: 'One.\n\nBrest\n\n6.1 m\n\nDover\n\n6 m\n\nif a: b\n\nTwo.',
      rows: [
        {
          start: 6,
          end: 18,
          cells: [
            { start: 6, end: 11 },
            { start: 13, end: 18 },
          ],
        },
        {
          start: 20,
          end: 30,
          cells: [
            { start: 20, end: 25 },
            { start: 27, end: 30 },
          ],
        },
      ],
      listings: [{ start: 32, end: 39, source: 'if a:\n  b' }],
    },
    ['b1 One.', 'b2 Brest | 6.1 m\nDover | 6 m', 'b3 if a:\n  b', 'b4 Two.'],
  ],
])('the text of %s that an older version has stored keeps its blocks', ([, former, blocks]) => {
  const { snapshot } = parseTextFile(JSON.stringify({ hash: 'h', snapshot: { ...former, sections: [] } }))
  const shown = createArticleTextIndex(snapshot).around(0, Infinity).blocks
  expect(shown.map(({ id, text }) => `${id} ${text}`)).toEqual(blocks)
})
