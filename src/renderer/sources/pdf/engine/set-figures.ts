import type { WrappedPdfiumModule } from '@embedpdf/pdfium'
import { writtenFigures } from '#core/page/written-figures.ts'
import { firstIndexWhere } from '#core/reader/bisect.ts'
import type { TextOverlay } from '#shared/agents/assistant-runtime-types.ts'
import { withScratch } from './character-calls.ts'
import type { FlowedText } from './flowed-text.ts'
import type { PrintedText } from './printed-text.ts'

interface Setting {
  /** Of the baseline, upwards. */
  level: number
  fontSize: number
}

/** Beside the sign before it. */
const FIGURE = /(?<=\S)[+−–-]?\d/g
/** In sizes of the sign beside them. A large initial is larger still, and scans are uneven. */
const SIZE = { least: 0.45, most: 0.87 }
const SHIFT = { raised: 0.2, lowered: 0.1, most: 0.8 }
/** In their own size. */
const SAME = 0.05

/** Exponents and their like in the flowed text, which has 106 for 10⁶. */
export function readSetFigures(
  pdfium: WrappedPdfiumModule,
  page: number,
  { indexAt: indexOfPrinted }: PrintedText,
  { text, omitted }: FlowedText,
): TextOverlay[] {
  // For each omitted sign, where in the text it would stand.
  const gaps = Array.from(omitted, (at, earlier) => at - earlier)
  const indexAt = (at: number) => indexOfPrinted(at + firstIndexWhere(gaps, (gap) => gap > at))
  return withScratch(pdfium, ({ address, floats, doubles }) => {
    const objectAt = (at: number) => pdfium.FPDFText_GetTextObject(page, indexAt(at))

    function settingAt(at: number): Setting {
      const index = indexAt(at)
      pdfium.FPDFText_GetMatrix(page, index, address)
      const { 0: a = 1, 1: b = 0, 2: c = 0, 3: d = 1 } = floats()
      pdfium.FPDFText_GetCharOrigin(page, index, address, address + 8)
      const { 0: x = 0, 1: y = 0 } = doubles()
      return {
        level: (y * a - x * b) / (Math.hypot(a, b) || 1),
        fontSize: pdfium.FPDFText_GetFontSize(page, index) * Math.hypot(c, d),
      }
    }

    function endOf(start: number, { level, fontSize }: Setting): number {
      const object = objectAt(start)
      let end = start + 1
      for (; /\S/.test(text.charAt(end)); end++) {
        if (objectAt(end) === object) continue
        const next = settingAt(end)
        const difference = Math.max(Math.abs(next.level - level), Math.abs(next.fontSize - fontSize))
        if (difference > SAME * fontSize) break
      }
      return end
    }

    const figures: TextOverlay[] = []
    let last = { end: 0, base: { level: 0, fontSize: 0 } }
    for (const { index: start } of text.matchAll(FIGURE)) {
      if (start < last.end || objectAt(start) === objectAt(start - 1)) continue
      // An index and an exponent stand beside the same sign.
      const base = start === last.end ? last.base : settingAt(start - 1)
      const figure = settingAt(start)
      const place = placeBeside(base, figure)
      if (!place) continue
      const end = endOf(start, figure)
      last = { end, base }
      const shown = writtenFigures(text.slice(start, end), place)
      if (shown) figures.push({ start, end, shown })
    }
    return figures
  })
}

function placeBeside(base: Setting, { level, fontSize }: Setting): 'raised' | 'lowered' | undefined {
  const size = fontSize / base.fontSize
  const shift = (level - base.level) / base.fontSize
  if (!(size >= SIZE.least && size <= SIZE.most) || Math.abs(shift) > SHIFT.most) return undefined
  if (shift >= SHIFT.raised) return 'raised'
  return shift <= -SHIFT.lowered ? 'lowered' : undefined
}
