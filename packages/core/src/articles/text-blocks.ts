import {
  createMergedReadingContextRangeLookup,
  mergeReadingContextTextRanges,
  type ReadingContextTextRange,
} from '#core/epub/text-ranges.ts'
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

export function splitArticleTextBlocks(text: string): ArticleTextBlock[] {
  return paragraphSpans(text)
    .flatMap(({ start, end }) => splitLongSpan(text, start, end))
    .flatMap(({ start, end }, index) => trimmedBlock(text, `b${index + 1}`, start, end) ?? [])
}

/** The blocks cut down to the visible ranges, under the ids they have in the whole text. */
export function visibleBlocks(
  text: string,
  visibleRanges?: readonly ReadingContextTextRange[] | null,
): ArticleTextBlock[] {
  const blocks = splitArticleTextBlocks(text)
  if (!visibleRanges) return blocks
  const lookup = createMergedReadingContextRangeLookup(mergeReadingContextTextRanges(visibleRanges))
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

/** Runs of lines, each ended by a blank line, the end of a sentence or its own length. */
function paragraphSpans(text: string): TextSpan[] {
  const spans: TextSpan[] = []
  let open: TextSpan | undefined
  let start = 0
  for (const line of text.split('\n')) {
    const lastCharacter = line.trimEnd().at(-1)
    if (lastCharacter) {
      if (!open) spans.push((open = { start, end: start }))
      open.end = start + line.length
    }
    const isFull = open && open.end - open.start >= SOFT_BLOCK_CHARS
    if (!lastCharacter || isFull || SENTENCE_END.includes(lastCharacter)) open = undefined
    start += line.length + 1
  }
  return spans
}
