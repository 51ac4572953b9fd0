import { acceptsTextOutside } from './text-offsets.ts'
import { formulaText } from './formula-text.ts'
import { textNodes } from './nodes.ts'
import type { TextSpan } from '#shared/text-anchor.ts'

const lineSelector =
  'p, li, dt, dd, td, th, h1, h2, h3, h4, h5, h6, pre, blockquote, figcaption, caption, div, section, article'

/**
 * Where the page begins a new line that the text itself, a mere row of text nodes, does not show: between
 * `<p>One.</p><p>Two.</p>` stands no character.
 */
export function hiddenLineStarts(root: Node, ignoredSelector?: string): number[] {
  const accepts = acceptsTextOutside(ignoredSelector)
  const lines = new Map<Element | null, Element | null | undefined>()
  const lineOf = ({ parentElement }: Text) => {
    if (!lines.has(parentElement)) lines.set(parentElement, parentElement?.closest(lineSelector))
    return lines.get(parentElement)
  }
  const starts: number[] = []
  let offset = 0
  let last: Text | undefined
  let isBroken = false
  let gap = ''
  for (const node of textNodes(root)) {
    if (!accepts(node)) continue
    const { data } = node
    const words = data.trimStart()
    const indent = data.length - words.length
    isBroken ||= followsLineBreak(node)
    gap += data.slice(0, indent)
    if (words) {
      const isNewLine = last && (isBroken || lineOf(last) !== lineOf(node))
      if (isNewLine && !gap.includes('\n')) starts.push(offset + indent)
      last = node
      isBroken = false
      gap = data.slice(data.trimEnd().length)
    }
    offset += data.length
  }
  return starts
}

/**
 * Where the cells of tables begin that follow another in their row; an empty one, where the next text does. Those
 * that a row ends with, empty, are left out.
 */
export function cellStarts(root: ParentNode & Node, ignoredSelector?: string): number[] {
  const cells = [...root.querySelectorAll(':is(td, th) + :is(td, th)')].filter(hasTextAhead)
  if (cells.length === 0) return []
  const accepts = acceptsTextOutside(ignoredSelector)
  const starts: number[] = []
  let offset = 0
  for (const node of textNodes(root)) {
    if (!accepts(node)) continue
    for (let cell = cells[starts.length]; cell && !precedes(node, cell); cell = cells[starts.length])
      starts.push(offset)
    offset += node.data.length
  }
  return starts
}

/** Where the preformatted texts stand. */
export function listingSpans(root: Node, ignoredSelector?: string): TextSpan[] {
  return elementSpans(root, 'pre', ignoredSelector).map(({ start, end }) => ({ start, end }))
}

/** The formulas whose characters, one after the other, do not tell what they say. */
export function formulaSpans(root: Node, ignoredSelector?: string): (TextSpan & { source: string })[] {
  return elementSpans(root, 'math', ignoredSelector).flatMap(({ element, start, end }) => {
    const source = formulaText(element)
    const isPlain = source.replace(/\s/g, '') === element.textContent.replace(/\s/g, '')
    return isPlain ? [] : { start, end, source }
  })
}

function elementSpans(root: Node, selector: string, ignoredSelector?: string) {
  const accepts = acceptsTextOutside(ignoredSelector)
  const spans: (TextSpan & { element: Element })[] = []
  let last: Element | null | undefined
  let offset = 0
  for (const node of textNodes(root)) {
    if (!accepts(node)) continue
    const start = offset
    offset += node.data.length
    const element = node.parentElement?.closest(selector)
    const span = element === last ? spans.at(-1) : undefined
    if (element && span) span.end = offset
    else if (element) spans.push({ element, start, end: offset })
    last = element
  }
  return spans
}

function hasTextAhead(cell: Element): boolean {
  let next: Element | null = cell
  while (next && !next.textContent.trim()) next = next.nextElementSibling
  return next !== null
}

const precedes = (node: Node, other: Node) =>
  (other.compareDocumentPosition(node) & other.DOCUMENT_POSITION_PRECEDING) !== 0

function followsLineBreak(text: Text): boolean {
  let node: Node | null = text
  while (node && !node.previousSibling) node = node.parentNode
  return node?.previousSibling?.nodeName === 'BR'
}
