import { pdfiumRectsForTextRange, type PdfPageSource } from '#renderer/sources/pdf/text/page-geometry.ts'
import { hashText } from '#shared/ids.ts'
import { normalizeAnchorQuote, type PdfRect, type TextSpan } from '#shared/text-anchor.ts'
import { printedLines, type PrintedLine } from './page-lines.ts'

/** A paragraph of a page. Stored translations find it by its id, so a change of the cut loses them. */
export interface PdfTranslationBlock {
  id: string
  text: string
  /** In fractions of the page; null when none of it lies on the page. */
  bounds: PdfRect | null
  /** Of its first line, in points. */
  fontSize: number
}

interface BlockSpan extends TextSpan {
  fontSize: number
}

const MIN_TRANSLATION_BLOCK_CHARS = 2
const FONT_SIZE_JUMP = 1.3
/** Times the ordinary distance of two lines, and at most so many font sizes. */
const PARAGRAPH_GAP = { factor: 1.2, limit: 1.75 }
/** Manuscripts leave as much between all their lines. There a line that ends early ends its paragraph. */
const MAX_DOUBLE_SPACING = 2.6
/** In font sizes. */
const MIN_INDENT = 0.8
/** Chinese and Japanese lines can break after each character. */
const FIRST_WORD = /^(?:[\u3040-\u9fff]|[^\s\u3040-\u9fff]+)/
const SENTENCE_END = /[.!?。！？]["'”’)]*$/

export function pdfPageTranslationBlocks(page: PdfPageSource): PdfTranslationBlock[] {
  return pageBlockSpans(page)
    .map((span) => ({ span, text: normalizeAnchorQuote(page.text.slice(span.start, span.end)) }))
    .filter(({ text }) => text.length >= MIN_TRANSLATION_BLOCK_CHARS)
    .map(({ span, text }, index) => ({
      id: `pdf-p${page.pageIndex}-b${index}-${hashText(text)}`,
      text,
      bounds: unitedRect(pdfiumRectsForTextRange(page, span)),
      fontSize: span.fontSize,
    }))
}

function pageBlockSpans(page: PdfPageSource): BlockSpan[] {
  const lines = printedLines(page)
  const gaps = lines.map((line, index) => lineGap(lines[index - 1], line))
  const sorted = gaps.filter((gap) => gap !== null).sort((a, b) => a - b)
  const ordinaryGap = sorted[Math.floor((sorted.length - 1) / 4)] ?? 1
  const isDoubleSpaced = ordinaryGap > PARAGRAPH_GAP.limit && ordinaryGap <= MAX_DOUBLE_SPACING
  const paragraphGap = Math.min(
    isDoubleSpaced ? Infinity : PARAGRAPH_GAP.limit,
    PARAGRAPH_GAP.factor * ordinaryGap,
  )
  const widest = Math.max(...lines.map(({ from, to }) => to - from))

  /** The first word of the line would have fitted into the one before. */
  function followsEarlyEnd(previous: PrintedLine, line: PrintedLine): boolean {
    const text = page.text.slice(line.start, line.end)
    const wordLength = (FIRST_WORD.exec(text)?.[0].length ?? 0) + 1
    const needed = (wordLength / text.length) * (line.to - line.from) + line.fontSize / 2
    return Math.min(previous.from, line.from) + widest - previous.to > needed
  }

  const spans: BlockSpan[] = []
  for (const [index, line] of lines.entries()) {
    const [previous, span] = [lines[index - 1], spans.at(-1)]
    const goesOn =
      previous &&
      (gaps[index] ?? Infinity) <= paragraphGap &&
      !(isDoubleSpaced && followsEarlyEnd(previous, line)) &&
      !startsParagraph(page.text, previous, line, lines[index + 1])
    if (span && goesOn) span.end = line.end
    else spans.push({ start: line.start, end: line.end, fontSize: line.fontSize })
  }
  return spans
}

/** In font sizes. Null where a line does not follow on the one before: in another column, or in other type. */
function lineGap(previous: PrintedLine | undefined, line: PrintedLine): number | null {
  if (previous?.turn !== line.turn) return null
  const isBelow = line.top > previous.top && line.from < previous.to && previous.from < line.to
  const sizes = [previous.fontSize, line.fontSize]
  return isBelow && Math.max(...sizes) / Math.min(...sizes) < FONT_SIZE_JUMP
    ? (line.top - previous.top) / line.fontSize
    : null
}

/** Papers and books leave no gap between paragraphs: a line ends early or with a sentence, and the next is indented. */
function startsParagraph(
  text: string,
  previous: PrintedLine,
  line: PrintedLine,
  next?: PrintedLine,
): boolean {
  const indent = MIN_INDENT * line.fontSize
  const isOnlyIndentedOne = next && line.from - next.from > indent && previous.to - line.to < indent
  const followsEnd =
    line.to - previous.to > indent ||
    (isOnlyIndentedOne && SENTENCE_END.test(text.slice(previous.start, previous.end)))
  const isIndented = line.from - previous.from > indent && followsEnd
  return isIndented || /\n\s*\n/.test(text.slice(previous.end, line.start))
}

function unitedRect(rects: PdfRect[]): PdfRect | null {
  if (rects.length === 0) return null
  const x = Math.min(...rects.map((rect) => rect.x))
  const y = Math.min(...rects.map((rect) => rect.y))
  return {
    x,
    y,
    width: Math.max(...rects.map((rect) => rect.x + rect.width)) - x,
    height: Math.max(...rects.map((rect) => rect.y + rect.height)) - y,
  }
}
