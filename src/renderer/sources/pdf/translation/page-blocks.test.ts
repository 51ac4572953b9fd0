import { expect, it } from 'vitest'
import type { PdfTextRun } from '#renderer/sources/pdf/engine/pdf-file.ts'
import { pdfPageTranslationBlocks } from './page-blocks.ts'

type Piece = [text: string, x: number, y: number, fontSize?: number]

/** A run for each piece, with square glyphs. Turned, the page's lines run downwards and follow to the left. */
function cut(pieces: Piece[], turned: boolean): string[] {
  let charStart = 0
  const runs = pieces.map(([text, x, y, fontSize = 10]): PdfTextRun => {
    const glyphs = Array.from(`${text} `, (_, n) => ({
      ...(turned ? { x: 600 - y - fontSize, y: x + n * fontSize } : { x: x + n * fontSize, y }),
      width: fontSize,
      height: fontSize,
    }))
    charStart += glyphs.length
    return {
      charStart: charStart - glyphs.length,
      flow: turned ? 'down' : 'right',
      fontSize,
      glyphs,
      slanted: false,
    }
  })
  const text = pieces.map(([piece]) => piece).join(' ')
  const page = { pageIndex: 0, size: { width: 600, height: 600 }, text, geometry: { runs } }
  return pdfPageTranslationBlocks(page).map((block) => block.text)
}

// oxfmt-ignore
it.each<[string, Piece[], string[]]>([
  ['at a wide gap', [['aa', 0, 0], ['bb', 0, 12], ['cc', 0, 32], ['dd', 0, 44]], ['aa bb', 'cc dd']],
  ['at a gap hardly wider than a line', [['aa', 0, 0], ['bb', 0, 12], ['cc', 0, 27.4], ['dd', 0, 39.4]], ['aa bb', 'cc dd']],
  ['under a larger heading', [['aa', 0, 0, 16], ['bb', 0, 16], ['cc', 0, 28]], ['aa', 'bb cc']],
  ['at the next column', [['aa', 0, 0], ['bb', 0, 12], ['cc', 300, 0], ['dd', 300, 12]], ['aa bb', 'cc dd']],
  ['at an indented first line', [['aaaaaa', 0, 0], ['bb', 0, 12], ['cccc', 20, 24]], ['aaaaaa bb', 'cccc']],
  ['at an indent after a full last line', [['aaaaa.', 0, 0], ['bbbb', 20, 12], ['ccc', 0, 24]], ['aaaaa.', 'bbbb ccc']],
  ['not at a hanging indent', [['1. aaa', 0, 0], ['bbb', 30, 12], ['cc', 30, 24]], ['1. aaa bbb cc']],
  ['where a word would have fitted when it is double-spaced', [['aaaaaa', 0, 0], ['bb', 0, 23], ['c ccc', 0, 46], ['d', 0, 69], ['eeeeee', 0, 92]], ['aaaaaa bb', 'c ccc d eeeeee']],
  ['not at a raised mark', [['aaa', 0, 2], ['1', 40, 0, 6], ['bbb', 0, 14], ['7', 0, 500]], ['aaa 1 bbb']],
])('cuts a page %s', (_name, pieces, blocks) => {
  expect([cut(pieces, false), cut(pieces, true)]).toEqual([blocks, blocks])
})
