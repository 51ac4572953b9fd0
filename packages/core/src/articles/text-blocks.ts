import {
  createMergedReadingContextRangeLookup,
  mergeReadingContextTextRanges,
  type ReadingContextTextRange,
} from '#core/epub/text-ranges.ts'
import { firstIndexWhere } from '#core/reader/bisect.ts'
import type { TextSpan } from '#shared/text-anchor.ts'

/** A stretch of about paragraph size. Agents cite it by its id, which depends on the text alone. */
export interface ArticleTextBlock extends TextSpan {
  id: string
  text: string
}

const SOFT_BLOCK_CHARS = 600
const MAX_BLOCK_CHARS = 1200
const SENTENCE_END = '。！？!?.…;；"”’」』)）'
/** Never inside a decimal number or a run of full stops. */
const CUT_MARK = /[。！？!?.…](?![.0-9])/g

export function splitArticleTextBlocks(text: string, lineStarts: readonly number[] = []): ArticleTextBlock[] {
  return paragraphSpans(text, lineStarts)
    .flatMap(({ start, end }) => splitLongSpan(text, start, end))
    .flatMap(({ start, end }, index) => trimmedBlock(text, `b${index + 1}`, start, end) ?? [])
}

/** The blocks cut down to the visible ranges, under the ids they have in the whole text. */
export function visibleBlocks(
  text: string,
  visibleRanges?: readonly ReadingContextTextRange[] | null,
  lineStarts: readonly number[] = [],
): ArticleTextBlock[] {
  const blocks = splitArticleTextBlocks(text, lineStarts)
  const visible = visibleRanges ? cutToRanges(text, blocks, visibleRanges) : blocks
  return lineStarts.length > 0 ? visible.map((block) => withLineBreaks(block, lineStarts)) : visible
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

function withLineBreaks(block: ArticleTextBlock, lineStarts: readonly number[]): ArticleTextBlock {
  const { start, end, text } = block
  const from = firstIndexWhere(lineStarts, (at) => at > start)
  const until = firstIndexWhere(lineStarts, (at) => at >= end)
  if (from === until) return block
  const cuts = [start, ...lineStarts.slice(from, until), end]
  const lines = cuts.slice(1).map((cut, index) => text.slice((cuts[index] ?? 0) - start, cut - start))
  return { ...block, text: lines.join('\n') }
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
function paragraphSpans(text: string, lineStarts: readonly number[]): TextSpan[] {
  const spans: TextSpan[] = []
  let open: TextSpan | undefined
  for (const { start, end } of lineSpans(text, lineStarts)) {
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
