import { expect, it } from 'vitest'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { startPdfium } from '#main/sources/pdf/pdf-engine.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { openPdfiumFile } from './pdfium-file.ts'

const pdfium = await startPdfium(pdfiumWasmPath())
const sign = (text: string, rise: number, size = 7) => ({ text, rise, size })

it.each([
  ['an exponent', [sign('6', 3.6)], ['⁶']],
  ['one that is drawn in pieces', [sign('1', 3.6), sign('2', 3.6)], ['¹²']],
  ['an index and an exponent', [sign('1', -1.5), sign('2', 3.6)], ['₁', '²']],
  ['no number of a day', [sign('3rd', 3.6)], []],
  ['no small figures on the line', [sign('6', 0)], []],
  ['no figures that a scan has moved', [sign('6', 2.5, 9.5)], []],
])('tells of %s beside a number', (_, beside, shown) => {
  let x = 100
  const lines = [sign('0', 0, 10), ...beside].map(({ text, rise, size }) => {
    const line = { text, size, x, y: 600 + rise }
    x += 0.556 * size
    return line
  })
  const { text, figures } = openPdfiumFile(pdfium, makePdf({ pages: [{ lines }] })).pageText(0)
  expect([text, ...figures.map((figure) => figure.shown)]).toEqual([
    lines.map((line) => line.text).join(''),
    ...shown,
  ])
})
