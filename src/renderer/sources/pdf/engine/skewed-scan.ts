import type { WrappedPdfiumModule } from '@embedpdf/pdfium'
import { sampleOf, withScratch } from './character-calls.ts'
import { LINE_END_HYPHEN } from './flowed-text.ts'

interface Word {
  /** The indexes of its characters. */
  indexes: number[]
  /** Where it stands along its line, and the line on the page, as if it had been scanned straight. */
  from: number
  to: number
  level: number
  fontSize: number
}

const INVISIBLE = 3
const FORM = 5
/** The tangents of a quarter of a degree and of 15 degrees. */
const SKEW = { least: 0.004, most: 0.27 }
// In font sizes.
const SAME_LINE = 0.6
const WORD_GAP = 0.15

/**
 * The text that a program has recognized in a crooked scan, with the index of each character; null for all other pages.
 * PDFium takes the end of one line and the beginning of the next for one, but the file has the words in their order.
 */
export function readSkewedScan(
  pdfium: WrappedPdfiumModule,
  page: number,
  text: number,
  printed: string,
): { text: string; index: number }[] | null {
  return withScratch(pdfium, ({ address, floats, doubles }) => {
    function slopeAt(index: number): number {
      pdfium.FPDFText_GetMatrix(text, index, address)
      const { 0: a = 1, 1: b = 0 } = floats()
      return Math.abs(b / a)
    }
    const sample = sampleOf(printed, /[\p{L}\p{N}]/gu)
    const isSkewed = (index: number) => {
      const slope = slopeAt(index)
      if (slope < SKEW.least || slope > SKEW.most) return false
      const object = pdfium.FPDFText_GetTextObject(text, index)
      return pdfium.FPDFTextObj_GetTextRenderMode(object) === INVISIBLE
    }
    let straight = 0
    const isStraight = (index: number) => !isSkewed(index) && ++straight >= sample.length / 2
    if (sample.length === 0 || sample.some(isStraight)) return null

    const words = new Map<number, Word>()
    for (let index = 0; index < printed.length; index++) {
      if (pdfium.FPDFText_IsGenerated(text, index) === 1) continue
      const object = pdfium.FPDFText_GetTextObject(text, index)
      if (!object) continue
      pdfium.FPDFText_GetMatrix(text, index, address)
      const [a = 1, b = 0, c = 0, d = 1] = floats()
      pdfium.FPDFText_GetLooseCharBox(text, index, address)
      const [left = 0, , right = 0] = floats()
      pdfium.FPDFText_GetCharOrigin(text, index, address, address + 8)
      const [x = 0, y = 0] = doubles()
      const length = Math.hypot(a, b)
      const from = (x * a + y * b) / length
      const fontSize = pdfium.FPDFText_GetFontSize(text, index) * Math.hypot(c, d)
      const word = words.get(object) ?? {
        indexes: [],
        from,
        to: from,
        level: (x * b - y * a) / length,
        fontSize,
      }
      word.indexes.push(index)
      word.to = Math.max(word.to, from + right - left)
      words.set(object, word)
    }

    const ordered = objectsOf(pdfium, page).flatMap((object) => words.get(object) ?? [])
    if (ordered.length < words.size) return null
    let last: Word | undefined
    return ordered.flatMap((word) => {
      const endsBlank = /\s/.test(printed.charAt(last?.indexes.at(-1) ?? -1))
      const joint = last ? jointBetween(last, word, endsBlank) : ''
      last = word
      return [
        ...Array.from(joint, (sign) => ({ text: sign, index: -1 })),
        ...word.indexes.map((index) => ({
          text: printed.charAt(index).replace(LINE_END_HYPHEN, '-'),
          index,
        })),
      ]
    })
  })
}

function jointBetween(word: Word, next: Word, endsBlank: boolean): string {
  const isOn = Math.abs(next.level - word.level) < SAME_LINE * word.fontSize && next.from > word.from
  if (!isOn) return '\n'
  return !endsBlank && next.from - word.to > WORD_GAP * word.fontSize ? ' ' : ''
}

/** In the order of the file. Many programs put the text of a scan into a form of its own. */
function objectsOf(pdfium: WrappedPdfiumModule, page: number): number[] {
  const inside = (object: number): number[] =>
    pdfium.FPDFPageObj_GetType(object) === FORM
      ? Array.from({ length: pdfium.FPDFFormObj_CountObjects(object) }, (_, at) =>
          pdfium.FPDFFormObj_GetObject(object, at),
        ).flatMap(inside)
      : [object]
  return Array.from({ length: pdfium.FPDFPage_CountObjects(page) }, (_, at) =>
    pdfium.FPDFPage_GetObject(page, at),
  ).flatMap(inside)
}
