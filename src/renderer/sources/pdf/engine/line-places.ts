import type { WrappedPdfiumModule } from '@embedpdf/pdfium'
import { memory, withMemory } from '#core/pdf/pdfium-memory.ts'
import type { TextSpan } from '#shared/text-anchor.ts'
import type { LinePlace } from './printed-rows.ts'
import type { PrintedText } from './printed-text.ts'
import { RIGHT_TO_LEFT } from './right-to-left.ts'

type PlaceOf = (line: TextSpan) => LinePlace | null

/** Lends `work` the function that tells where some of the printed text stands on its line. */
export function withLinePlaces<T>(
  pdfium: WrappedPdfiumModule,
  text: number,
  { printed, indexAt }: PrintedText,
  work: (placeOf: PlaceOf) => T,
): T {
  return withMemory(pdfium, 32, (scratch) => {
    const floats = () => new Float32Array(memory(pdfium).buffer, scratch, 4)

    /** As if its text stood upright and ran to the right. */
    function placeOfCharacter(index: number, isMirrored: boolean): LinePlace | null {
      if (!pdfium.FPDFText_GetMatrix(text, index, scratch)) return null
      const [a = 1, b = 0, c = 0, d = 1] = floats()
      const length = Math.hypot(a, b) || 1
      const along = (x: number, y: number) => (x * a + y * b) / length
      if (!pdfium.FPDFText_GetLooseCharBox(text, index, scratch)) return null
      const [left = 0, top = 0, right = 0, bottom = 0] = floats()
      const corners = [along(left, top), along(left, bottom), along(right, top), along(right, bottom)]
      const [from, to] = [Math.min(...corners), Math.max(...corners)]
      pdfium.FPDFText_GetCharOrigin(text, index, scratch, scratch + 8)
      const [x = 0, y = 0] = new Float64Array(memory(pdfium).buffer, scratch, 2)
      return {
        ...(isMirrored ? { from: -to, to: -from } : { from, to }),
        level: (x * b - y * a) / length,
        fontSize: pdfium.FPDFText_GetFontSize(text, index) * Math.hypot(c, d),
      }
    }

    return work(({ start, end }) => {
      const line = printed.slice(start, end)
      const first = start + line.search(/\S/)
      const last = start + line.trimEnd().length - 1
      if (last < first) return null
      const isMirrored = RIGHT_TO_LEFT.test(line)
      // Where numbers and names run against the letters, the outermost sign may be any.
      const isMixed = isMirrored && /[\p{N}\p{sc=Latin}]/u.test(line)
      const step = isMixed ? 1 : Math.max(1, (last - first) / 2)
      const places: LinePlace[] = []
      for (let at = first; at <= last; at += step) {
        const index = Math.round(at)
        const place = /\S/.test(printed.charAt(index)) && placeOfCharacter(indexAt(index), isMirrored)
        if (place) places.push(place)
      }
      const typical = places.toSorted((one, other) => one.fontSize - other.fontSize)[places.length >> 1]
      if (!typical) return null
      const from = Math.min(...places.map((place) => place.from))
      return { ...typical, from, to: Math.max(...places.map((place) => place.to)) }
    })
  })
}
