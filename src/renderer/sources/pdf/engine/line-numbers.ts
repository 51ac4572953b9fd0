import type { WrappedPdfiumModule } from '@embedpdf/pdfium'
import { withScratch } from './character-calls.ts'

interface NumberedLine {
  number: number
  /** The indexes of its first digit, of its text, and behind its last character. */
  start: number
  textStart: number
  end: number
}

/** PDFium mostly leaves out the line end after a hyphen. */
const NUMBERED = /(?<=[\r\n\ufffe]|^)(\d{1,4})(?: +|(?=[\r\n]|$))([^\r\n\ufffe]*)/g
const FEWEST = 8
/** In font sizes. */
const MARGIN = 0.5
/** In points. */
const SPREAD = 1
/** Many of its lines are about as long as the longest, and begin amid a sentence; in some another one begins. */
const PROSE = { share: 0.5, length: 0.75, shortest: 25, inMidSentence: 0.3, withSentenceEnd: 0.1 }
const SENTENCE_END = /\p{Ll}[.?!][\])"'”’]* +[["'“‘(]*\p{Lu}/u
const LINE_START = /(?<=[\r\n]|^)[^\s\d]/gu

/**
 * The characters of a manuscript's page without the numbers of its lines, which would stand amid its sentences and part
 * its paragraphs; null for all other pages.
 */
export function withoutLineNumbers(
  pdfium: WrappedPdfiumModule,
  text: number,
  printed: string,
): { text: string; index: number }[] | null {
  const lines = longestCount(
    [...printed.matchAll(NUMBERED)].map(({ 0: line, 1: digits = '', 2: rest = '', index }) => ({
      number: Number(digits),
      start: index,
      textStart: index + line.length - rest.length,
      end: index + line.length,
    })),
  )
  if (lines.length < FEWEST || !isProse(lines.map((line) => printed.slice(line.textStart, line.end))))
    return null
  if (!standInMargin(pdfium, text, printed, lines)) return null

  const starts = new Map(lines.map((line) => [line.start, line.textStart]))
  let from = 0
  return printed.split('').flatMap((character, index) => {
    from = starts.get(index) ?? from
    return index < from ? [] : { text: character, index }
  })
}

/** Of numbers that follow each other, whatever stands between them. */
function longestCount(lines: NumberedLine[]): NumberedLine[] {
  let longest: NumberedLine[] = []
  let count: NumberedLine[] = []
  for (const line of lines) {
    if (line.number === (count.at(-1)?.number ?? Number.NaN) + 1) count.push(line)
    else if (count.length < FEWEST) count = [line]
    if (count.length > longest.length) longest = count
  }
  return longest
}

function isProse(lines: string[]): boolean {
  const written = lines.filter(Boolean)
  const longest = Math.max(...written.map(({ length }) => length))
  const full = written.filter(({ length }) => length > PROSE.length * longest)
  const inMidSentence = written.filter((line) => /^\p{Ll}/u.test(line))
  return (
    longest > PROSE.shortest &&
    full.length > PROSE.share * written.length &&
    inMidSentence.length > PROSE.inMidSentence * written.length &&
    written.filter((line) => SENTENCE_END.test(line)).length > PROSE.withSentenceEnd * written.length
  )
}

/** Right-aligned, apart from their text, and further out than all else, unlike the numbers of a table. */
function standInMargin(
  pdfium: WrappedPdfiumModule,
  text: number,
  printed: string,
  lines: NumberedLine[],
): boolean {
  return withScratch(pdfium, ({ address, floats }) => {
    function edgesAt(index: number) {
      pdfium.FPDFText_GetLooseCharBox(text, index, address)
      const [left = 0, , right = 0] = floats()
      return { left, right }
    }
    const ends = lines.map(({ number, start }) => edgesAt(start + String(number).length - 1).right)
    const aligned = ends.filter((end, at) => Math.abs(end - (ends[at - 1] ?? end)) < SPREAD)
    const apart = lines.filter(({ textStart, end }, at) => {
      if (textStart === end) return true
      const size = pdfium.FPDFText_GetFontSize(text, textStart)
      return edgesAt(textStart).left - (ends[at] ?? 0) > MARGIN * size
    })
    const outermost = Math.min(...ends)
    const others = printed.matchAll(LINE_START).filter(({ index }) => edgesAt(index).left < outermost)
    // The numbers of the next column stand elsewhere.
    return (
      others.next().done === true && aligned.length > lines.length - 3 && apart.length > 0.9 * lines.length
    )
  })
}
