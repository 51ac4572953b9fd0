import { EBOOK_PARAGRAPH_BREAKS, EBOOK_TEXT_BLOCKS, EBOOK_UNSHOWN_ELEMENTS } from '#core/ebook/book-text.ts'
import { PARAGRAPH_GAP } from '#core/epub/book-index.ts'
import { isElement, isText } from '#core/page/nodes.ts'
import { firstIndexWhere } from '#core/reader/bisect.ts'
import { ADDED } from '#renderer/sources/ebook/view/formulas.ts'
import type { TextSpan } from '#shared/text-anchor.ts'

/**
 * The text of a section's document, read by the rules with which its chapter was stored. So the two are alike
 * as a rule, and an offset means the same in both.
 */
export interface SectionText {
  text: string
  offsetAt(node: Node, offset: number): number
  /** The span without the white space at its ends; null when nothing else is in it. */
  trim(span: TextSpan): TextSpan | null
  range(span: TextSpan): Range | null
}

/** The end of a run of white space, before and after it was folded. */
interface Fold {
  raw: number
  text: number
}

/** White space to a regular expression, so it merges with its neighbours. */
const BREAK = '\u2029'

function readRawText(body: Element) {
  const pieces: { node: Text; start: number }[] = []
  let raw = BREAK
  function visit(parent: Element, insideBlock: boolean) {
    for (let node = parent.firstChild; node; node = node.nextSibling) {
      if (isText(node)) {
        pieces.push({ node, start: raw.length })
        raw += node.data.replaceAll(BREAK, ' ')
      } else if (
        isElement(node) &&
        !EBOOK_UNSHOWN_ELEMENTS.has(node.localName) &&
        !node.hasAttribute(ADDED)
      ) {
        const isBlock = EBOOK_TEXT_BLOCKS.has(node.localName)
        const edge = isBlock || EBOOK_PARAGRAPH_BREAKS.has(node.localName) ? BREAK : ''
        raw += node.localName === 'br' ? (insideBlock ? '\n' : BREAK) : edge
        visit(node, insideBlock || isBlock)
        raw += edge
      }
    }
  }
  visit(body, false)
  return { pieces, raw: raw + BREAK }
}

function indexSection(page: Document): SectionText {
  const { pieces, raw } = readRawText(page.body)
  const folds: Fold[] = []
  let removed = 0
  const text = raw.replace(/\s{2,}|[^\S ]/g, (run, at: number) => {
    const end = at + run.length
    const folded = at === 0 || end === raw.length ? '' : run.includes(BREAK) ? PARAGRAPH_GAP : ' '
    removed += run.length - folded.length
    folds.push({ raw: end, text: end - removed })
    return folded
  })

  function convert(offset: number, from: keyof Fold, to: keyof Fold): number {
    const next = firstIndexWhere(folds, (fold) => fold[from] > offset)
    const before = folds[next - 1] ?? { raw: 0, text: 0 }
    return Math.min(before[to] + offset - before[from], folds[next]?.[to] ?? Infinity)
  }

  function characterAt(offset: number) {
    const at = convert(offset, 'text', 'raw')
    const piece = pieces[firstIndexWhere(pieces, ({ start }) => start > at) - 1]
    return piece && { node: piece.node, offset: at - piece.start }
  }

  function trim({ start, end }: TextSpan): TextSpan | null {
    const quote = text.slice(start, end)
    const trimmed = { start: start + quote.search(/\S/), end: start + quote.trimEnd().length }
    return trimmed.end > start ? trimmed : null
  }

  return {
    text,
    trim,
    offsetAt(node, offset) {
      const point = page.createRange()
      point.setStart(node, offset)
      const piece =
        pieces[firstIndexWhere(pieces, (one) => point.comparePoint(one.node, one.node.length) >= 0)]
      return piece ? convert(piece.start + (piece.node === node ? offset : 0), 'raw', 'text') : text.length
    },
    range(span) {
      const trimmed = trim(span)
      const [first, last] = trimmed ? [characterAt(trimmed.start), characterAt(trimmed.end - 1)] : []
      if (!first || !last) return null
      const range = page.createRange()
      range.setStart(first.node, first.offset)
      range.setEnd(last.node, last.offset + 1)
      return range
    },
  }
}

const indexes = new WeakMap<Document, SectionText>()

/** Read once for each document, when first asked for. */
export function sectionTextOf(page: Document): SectionText {
  const index = indexes.get(page) ?? indexSection(page)
  indexes.set(page, index)
  return index
}
