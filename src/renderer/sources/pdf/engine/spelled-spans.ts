import type { WrappedPdfiumModule } from '@embedpdf/pdfium'
import { withScratch } from './character-calls.ts'
import type { DrawnCharacter } from './right-to-left.ts'

/** Glyphs whose text the file spells out in one piece, as browsers do with the syllables of many Asian scripts. */
export interface SpelledSpan {
  left: number
  right: number
}

/** Devanagari to Burmese, and Khmer. */
export const SPELLED = /[\u0900-\u109f\u1780-\u17ff]/

const STRING_VALUE = 3
// In font sizes.
const SAME_LINE = 0.6
const WORD_GAP = 0.15

/** The spans of a page by its text objects. */
export function readSpelledSpans(pdfium: WrappedPdfiumModule, page: number): Map<number, SpelledSpan> {
  const marks = new Map<number, SpelledSpan>()
  const objects = new Map<number, SpelledSpan>()
  withScratch(pdfium, ({ address, floats }) => {
    for (let at = pdfium.FPDFPage_CountObjects(page) - 1; at >= 0; at--) {
      const object = pdfium.FPDFPage_GetObject(page, at)
      const mark = spellingMark(pdfium, object)
      if (!mark || !pdfium.FPDFPageObj_GetBounds(object, address, address + 4, address + 8, address + 12))
        continue
      const [left = 0, , right = 0] = floats()
      const span = marks.get(mark) ?? { left, right }
      span.left = Math.min(span.left, left)
      span.right = Math.max(span.right, right)
      marks.set(mark, span)
      objects.set(object, span)
    }
  })
  return objects
}

function spellingMark(pdfium: WrappedPdfiumModule, object: number): number | null {
  for (let at = pdfium.FPDFPageObj_CountMarks(object) - 1; at >= 0; at--) {
    const mark = pdfium.FPDFPageObj_GetMark(object, at)
    if (pdfium.FPDFPageObjMark_GetParamValueType(mark, 'ActualText') === STRING_VALUE) return mark
  }
  return null
}

/**
 * The indexes of what PDFium adds around such spans: it takes the room of their later glyphs for a blank, and repeats
 * the text when one of them stands behind the next letter.
 */
export function strayCharacters(
  characters: readonly DrawnCharacter[],
  spanAt: (index: number) => SpelledSpan | undefined,
  printed: string,
): Set<number> {
  const stray = new Set<number>()
  const told = new Set<SpelledSpan>()
  let last: { one: DrawnCharacter; span: SpelledSpan | undefined } | undefined
  for (const one of characters) {
    const span = spanAt(one.index)
    const goesOn = last?.span === span && last?.one.index === one.index - 1
    if (span && told.has(span) && !goesOn) {
      stray.add(one.index)
      continue
    }
    if (last && Math.abs(one.y - last.one.y) < SAME_LINE * one.fontSize) {
      const gap = Math.min(one.x, span?.left ?? one.left) - (last.span?.right ?? last.one.right)
      const isWord = gap < WORD_GAP * one.fontSize
      for (let index = last.one.index + 1; isWord && index < one.index; index++)
        if (printed.charAt(index) === ' ') stray.add(index)
    }
    if (span) told.add(span)
    last = { one, span }
  }
  return stray
}
