import { expect, it } from 'vitest'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { startPdfium } from '#main/sources/pdf/pdf-engine.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { openPdfiumFile } from './pdfium-file.ts'

const pdfium = await startPdfium(pdfiumWasmPath())
const prose = [
  'The keeper climbed the stairs and',
  'cleaned the lens, which the wind',
  'had covered with a thin white skin',
  'of salt. He had done so every day',
  'for thirty years, and had not once',
  'asked himself whether anybody out',
  'there still needed the light. One',
  'winter a letter came, and it told',
  'him that somebody did, and why he',
]
const list = prose.map((_, row) => `Chapter of the ${'very '.repeat(row % 4)}old keeper`)

function pageOf(lines: string[], gap: number): string {
  const all = lines.flatMap((text, row) => [
    { text: String(row + 7), size: 8, x: row + 7 > 9 ? 52 : 56.4, y: 700 - 14 * row },
    { text, size: 12, x: 61 + gap, y: 700 - 14 * row },
  ])
  return openPdfiumFile(pdfium, makePdf({ pages: [{ lines: all }] })).pageText(0)
}

it('leaves out the numbers of a manuscript’s lines, and no others', () => {
  expect(pageOf(prose, 11)).toBe(prose.join(' '))
  expect(pageOf(prose, 3)).toContain('10 of salt')
  expect(pageOf(list, 11)).toContain('10 Chapter')
})
