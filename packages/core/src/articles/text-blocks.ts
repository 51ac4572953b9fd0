import {
  createMergedReadingContextRangeLookup,
  mergeReadingContextTextRanges,
  type ReadingContextTextRange,
} from '#core/epub/text-ranges.ts'
import { firstIndexWhere } from '#core/reader/bisect.ts'
import type { ArticleTextSnapshot } from '#shared/agents/assistant-runtime-types.ts'
import { normalizeAnchorQuote, type TextSpan } from '#shared/text-anchor.ts'

/** A stretch of about paragraph size. Agents cite it by its id, which depends on the text alone. */
export interface ArticleTextBlock extends TextSpan {
  id: string
  text: string
}

type Layout = Pick<ArticleTextSnapshot, 'lineStarts' | 'cellStarts' | 'rows' | 'listings' | 'formulas'>

const SOFT_BLOCK_CHARS = 600
export const MAX_BLOCK_CHARS = 1200
const SENTENCE_END = '。！？!?.…;；"”’」』)）'
/** Never inside a decimal number or a run of full stops. */
const CUT_MARK = /[。！？!?.…](?![.0-9])/g

export function splitArticleTextBlocks(
  text: string,
  { lineStarts = [], rows = [] }: Layout = {},
): ArticleTextBlock[] {
  return paragraphSpans(text, withRowsAsLines(lineSpans(text, lineStarts), rows))
    .flatMap(({ start, end }) => splitLongSpan(text, start, end))
    .flatMap(({ start, end }, index) => trimmedBlock(text, `b${index + 1}`, start, end) ?? [])
}

/** The blocks cut down to the visible ranges, under the ids they have in the whole text. */
export function visibleBlocks(
  text: string,
  visibleRanges?: readonly ReadingContextTextRange[] | null,
  layout: Layout = {},
): ArticleTextBlock[] {
  const { lineStarts = [], cellStarts = [], rows = [], listings = [], formulas = [] } = layout
  const blocks = splitArticleTextBlocks(text, layout)
  const visible = visibleRanges ? cutToRanges(text, blocks, visibleRanges) : blocks
  const laidOutBy = [lineStarts, cellStarts, rows, listings, formulas]
  if (laidOutBy.every(({ length }) => length === 0)) return visible
  const written = listings.map(({ source }) => source && linesOfSource(source))
  return visible.map((block) => {
    const shownRows = spansWithin(rows, block)
    if (shownRows.length > 0) return { ...block, text: rowsShown(text, block, shownRows) }
    const at = firstIndexWhere(listings, ({ end }) => end > block.start)
    const listing = listings[at]
    if (!listing || listing.start > block.start)
      return { ...block, text: laidOut(text, block, { lineStarts, cellStarts, formulas }) }
    const linesOf = written[at]
    return {
      ...block,
      text: linesOf
        ? linesOf(block.start - listing.start, block.end - listing.start)
        : indentAt(text, listing.start, block.start) +
          laidOut(text, block, { lineStarts, cellStarts, formulas }),
    }
  })
}

function cutToRanges(
  text: string,
  blocks: ArticleTextBlock[],
  ranges: readonly ReadingContextTextRange[],
): ArticleTextBlock[] {
  const lookup = createMergedReadingContextRangeLookup(mergeReadingContextTextRanges(ranges))
  return blocks.flatMap(({ id, start, end }) => {
    const pieces = lookup.intersections({ textStart: start, textEnd: end })
    const [first, last] = [pieces[0], pieces.at(-1)]
    return (first && last && trimmedBlock(text, id, first.textStart, last.textEnd)) ?? []
  })
}

export function splitLongSpan(text: string, start: number, end: number): TextSpan[] {
  const spans: TextSpan[] = []
  let cursor = start
  while (end - cursor > MAX_BLOCK_CHARS) {
    const from = cursor + SOFT_BLOCK_CHARS
    const mark = [...text.slice(from, cursor + MAX_BLOCK_CHARS).matchAll(CUT_MARK)].at(-1)
    const cut = mark ? from + mark.index + 1 : cursor + MAX_BLOCK_CHARS
    spans.push({ start: cursor, end: cut })
    cursor = cut
  }
  return [...spans, { start: cursor, end }]
}

export function trimmedBlock(text: string, id: string, from: number, to: number): ArticleTextBlock | null {
  const rest = text.slice(from, to).trimStart()
  const content = rest.trimEnd()
  const start = to - rest.length
  return content ? { id, start, end: start + content.length, text: content } : null
}

/** What the line at an offset is indented by, after a line break of its own, so that it lines up with those below. */
function indentAt(text: string, listingStart: number, at: number): string {
  const lineStart = Math.max(listingStart, at && text.lastIndexOf('\n', at - 1) + 1)
  const indent = text.slice(lineStart, at)
  return indent && !indent.trim() ? `\n${indent}` : ''
}

/** Gives a stretch of a listing's text as the source has it. The two differ in nothing but blanks. */
function linesOfSource(source: string): (start: number, end: number) => string {
  const words: { at: number; written: number }[] = []
  let at = 0
  for (const { 0: word, index } of source.matchAll(/\S+/g)) {
    words.push({ at, written: index })
    at += word.length + 1
  }
  const placeOf = (offset: number) => {
    const word = words[firstIndexWhere(words, (next) => next.at > offset) - 1]
    return word ? word.written + offset - word.at : 0
  }
  return (start, end) => {
    const first = placeOf(start)
    return indentAt(source, 0, first) + source.slice(first, placeOf(end - 1) + 1)
  }
}

/** The text of a block with its lines, and the cells of a table's row side by side. */
function laidOut(
  text: string,
  { start, end }: TextSpan,
  { lineStarts, cellStarts, formulas }: Required<Pick<Layout, 'lineStarts' | 'cellStarts' | 'formulas'>>,
): string {
  const within = (offsets: readonly number[], from: number) =>
    offsets.slice(
      firstIndexWhere(offsets, (at) => at > from),
      firstIndexWhere(offsets, (at) => at >= end),
    )
  // An empty cell may end a block amid its row.
  let textBefore = start
  while (textBefore > 0 && !text.charAt(textBefore - 1).trim()) textBefore--
  const cells = within(cellStarts, textBefore)
  const lines = within(lineStarts, start).filter((at) => !cells.includes(at))
  const formulasHere = spansWithin(formulas, { start, end })
  const wordsOf = (from: number, to: number) => withFormulas(text, { start: from, end: to }, formulasHere)

  let shown = ''
  let from = start
  for (const at of [...cells, ...lines].toSorted((a, b) => a - b)) {
    const piece = wordsOf(from, at)
    shown += cells.includes(at) ? `${piece.trimEnd()} | ` : `${piece}\n`
    from = Math.max(from, at)
  }
  return (shown + wordsOf(from, end)).trim()
}

function spansWithin<Span extends TextSpan>(spans: readonly Span[], { start, end }: TextSpan): Span[] {
  return spans.slice(
    firstIndexWhere(spans, (span) => span.end > start),
    firstIndexWhere(spans, (span) => span.start >= end),
  )
}

/** A stretch of the text with what its formulas say in place of their characters. */
function withFormulas(
  text: string,
  { start, end }: TextSpan,
  formulas: NonNullable<Layout['formulas']>,
): string {
  let shown = ''
  let from = start
  for (const formula of formulas) {
    if (formula.start < from || formula.end > end) continue
    shown += text.slice(from, formula.start) + formula.source
    from = formula.end
  }
  return shown + text.slice(from, end)
}

function rowsShown(text: string, block: TextSpan, rows: NonNullable<Layout['rows']>): string {
  const cellText = ({ start, end }: TextSpan) =>
    normalizeAnchorQuote(text.slice(Math.max(start, block.start), Math.min(end, block.end)))
  return rows.map(({ cells }) => cells.map(cellText).join(' | ').trim()).join('\n')
}

/** Each row as one line, and no empty one between it and the next. */
function withRowsAsLines(lines: TextSpan[], rows: NonNullable<Layout['rows']>): TextSpan[] {
  if (rows.length === 0) return lines
  let next = 0
  return lines.flatMap((line) => {
    while ((rows[next]?.end ?? Infinity) < line.start) next++
    const [last, row] = [rows[next - 1], rows[next]]
    if (!row || (line.end < row.start && (last?.end !== line.start - 1 || row.start !== line.end + 1)))
      return line
    return line.start === row.start ? { start: row.start, end: row.end } : []
  })
}

function lineSpans(text: string, lineStarts: readonly number[]): TextSpan[] {
  const spans: TextSpan[] = []
  let start = 0
  let next = 0
  for (const line of text.split('\n')) {
    const end = start + line.length
    for (let at = lineStarts[next]; at !== undefined && at < end; at = lineStarts[++next]) {
      if (at <= start) continue
      spans.push({ start, end: at })
      start = at
    }
    spans.push({ start, end })
    start = end + 1
  }
  return spans
}

/** Runs of lines, each ended by a blank line, the end of a sentence or its own length. */
function paragraphSpans(text: string, lines: readonly TextSpan[]): TextSpan[] {
  const spans: TextSpan[] = []
  let open: TextSpan | undefined
  for (const { start, end } of lines) {
    const lastCharacter = text.slice(start, end).trimEnd().at(-1)
    if (lastCharacter) {
      if (!open) spans.push((open = { start, end: start }))
      open.end = end
    }
    const isFull = open && open.end - open.start >= SOFT_BLOCK_CHARS
    if (!lastCharacter || isFull || SENTENCE_END.includes(lastCharacter)) open = undefined
  }
  return spans
}
