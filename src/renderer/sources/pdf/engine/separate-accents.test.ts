import { expect, it } from 'vitest'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { startPdfium } from '#main/sources/pdf/pdf-engine.ts'
import { makePdf, type PdfLine } from '#tests/fixtures/pdf.ts'
import { openPdfiumFile } from './pdfium-file.ts'

const pdfium = await startPdfium(pdfiumWasmPath())

type Piece = [text: string, x: number, rise?: number, font?: PdfLine['font']]

// oxfmt-ignore
it.each<[string, string, Piece[]]>([
  ['over the next letter', 'Gröbner', [['Gr', 100], ['¨', 112.2], ['obner', 111.1]]],
  ['that come at the end', 'Gröbner, Übung', [['Gr', 100], ['¨', 112.2, 0.3], ['obner, ', 111.1], ['¨', 144.2, 2], ['Ubung', 142.2]]],
  ['two over one letter', 'Thế', [['Th', 100], ['´', 112.8, 2], ['\u0088', 112.8], ['e', 111.7]]],
  ['under the last letter', 'FRANÇAIS', [['FRANC', 100], ['¸', 129.2], ['AIS', 134.4]]],
  ['but not in a formula', 'yˆ', [['\u0088', 100.8, 0, 'eastern'], ['y', 100]]],
  ['but not beside a letter', 'it´s typed', [['it´s typed', 100]]],
])('joins accents %s', (_, text, pieces) => {
  const lines = pieces.map(([piece, x, rise = 0, font]) => ({ text: piece, x, y: 600 + rise, size: 10, font }))
  const file = openPdfiumFile(pdfium, makePdf({ pages: [{ lines }] }))
  expect(file.pageText(0).text).toBe(text)
  expect(file.pageGeometry(0).runs.flatMap(({ glyphs }) => glyphs)).toHaveLength(text.length)
})
