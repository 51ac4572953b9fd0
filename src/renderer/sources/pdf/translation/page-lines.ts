import type { PdfGlyph, TextFlow } from '#renderer/sources/pdf/engine/pdf-file.ts'
import type { PdfPageSource } from '#renderer/sources/pdf/text/page-geometry.ts'
import type { TextSpan } from '#shared/text-anchor.ts'

/** A box as if its text ran to the right and its lines followed downwards. */
interface Upright {
  from: number
  to: number
  top: number
  bottom: number
}

/** A printed line: its span in the page's text, and the place and size of most of its glyphs. */
export interface PrintedLine extends TextSpan, Upright {
  fontSize: number
  turn: 'none' | 'down' | 'up'
}

interface Letter extends Upright, Pick<PrintedLine, 'fontSize' | 'turn'> {
  offset: number
}

/** The page's text has its lines joined, so only the glyphs tell where they end. Watermarks are left out. */
export function printedLines(page: Pick<PdfPageSource, 'text' | 'geometry'>): PrintedLine[] {
  const lines: [Letter, ...Letter[]][] = []
  for (const letter of lettersOf(page)) {
    const line = lines.at(-1)
    if (line && [line[0], line.at(-1) ?? line[0]].some((other) => shareLine(other, letter))) line.push(letter)
    else lines.push([letter])
  }
  return lines.map((letters) => {
    const sorted = (field: Exclude<keyof Letter, 'turn'>) =>
      Float64Array.from(letters, (one) => one[field]).sort()
    const median = (field: Exclude<keyof Letter, 'turn'>) => sorted(field)[letters.length >> 1] ?? 0
    return {
      start: letters[0].offset,
      end: (letters.at(-1) ?? letters[0]).offset + 1,
      from: sorted('from')[0] ?? 0,
      to: sorted('to').at(-1) ?? 0,
      top: median('top'),
      bottom: median('bottom'),
      fontSize: median('fontSize'),
      turn: letters[0].turn,
    }
  })
}

function* lettersOf({ text, geometry }: Pick<PdfPageSource, 'text' | 'geometry'>): Generator<Letter> {
  for (const { charStart, flow, fontSize, glyphs, slanted } of geometry.runs) {
    if (slanted) continue
    const turn = flow === 'down' || flow === 'up' ? flow : 'none'
    for (const [index, glyph] of glyphs.entries()) {
      const offset = charStart + index
      if (!glyph || !text.charAt(offset).trim()) continue
      const box = upright(glyph, flow)
      yield { ...box, offset, turn, fontSize: fontSize || box.bottom - box.top }
    }
  }
}

function upright({ x, y, width, height }: PdfGlyph, flow: TextFlow): Upright {
  if (flow === 'down') return { from: y, to: y + height, top: -x - width, bottom: -x }
  if (flow === 'up') return { from: -y - height, to: -y, top: x, bottom: x + width }
  return { from: x, to: x + width, top: y, bottom: y + height }
}

function shareLine(a: Letter, b: Letter): boolean {
  const shared = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
  return a.turn === b.turn && shared > Math.min(a.bottom - a.top, b.bottom - b.top) / 3
}
