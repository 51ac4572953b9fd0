import { hashText } from '#shared/ids.ts'
import { normalizeAnchorQuote } from '#shared/text-anchor.ts'
import { isElement, isText } from './nodes.ts'
import { textWithoutReadingAids } from './reading-aids.ts'

/** A paragraph-sized piece to translate. The main process and the windows derive the same id for it. */
export interface BilingualTranslationBlock {
  id: string
  /** Counts the blocks that are not translated too. */
  order: number
  text: string
  textHash: string
}

export interface TranslationBlockEntry {
  block: BilingualTranslationBlock
  element: Element
  /** Set for text that is only a part of its element: the node in which it ends. */
  last?: ChildNode
}

interface Passage extends Omit<TranslationBlockEntry, 'block'> {
  /** With a blank wherever a line ends. */
  text: string
  /** Names the block, and so must stay as it has always been read. */
  textHash: string
  /** Without the names and commands in it. */
  prose: string
}

const PARAGRAPHS = 'p, li, blockquote, h1, h2, h3, h4, h5, h6'
/** What takes lines of its own, by which running text is told from what merely holds it. */
const BLOCKS = `${PARAGRAPHS}, address, article, aside, center, dd, details, div, dl, dt, fieldset, figcaption,
  figure, footer, form, header, hr, main, nav, ol, pre, section, summary, table, caption, thead, tbody, tfoot, tr,
  td, th, ul`
const LINE_ENDS = `br, ${BLOCKS}`
const CELLS = 'td, th, dt'
const CODE = 'code, kbd, samp'
const NOT_TEXT = `pre, script, style, template, noscript, svg, button, select, textarea, audio, video, iframe, object,
  [data-reader-translation], [data-reader-translation-status]`
/** A longer line is a paragraph, a shorter one may belong to a verse. */
const MAX_VERSE_LINE = 90

export function extractBilingualTranslationBlocks(root: Element): BilingualTranslationBlock[] {
  return translationBlockEntries(root).map((entry) => entry.block)
}

export function translationBlockEntries(root: Element): TranslationBlockEntry[] {
  // Their number is a part of their id, and must not depend on what else is translated.
  const numbers = new Map(
    [...root.querySelectorAll(PARAGRAPHS)]
      .filter((element) => !element.parentElement?.closest(PARAGRAPHS))
      .map((element, index) => [element, index + 1]),
  )
  if (root.closest(PARAGRAPHS)) return []
  let others = 0
  const passages = [...passagesIn(root, blocksAndHolders(root))]
  // The root is no line of a verse, and another element here than in a window.
  const verses = versesAmong(passages.filter(({ element }) => element !== root))
  return passages.flatMap((passage, order) => {
    const number = passage.last ? undefined : numbers.get(passage.element)
    const name = number ? `block_${number}` : `passage_${++others}`
    const { element, last, text, textHash } = passage
    if (!shouldTranslate(passage, number !== undefined) && !verses.has(passage)) return []
    return [{ block: { id: `${name}_${textHash}`, order, text, textHash }, element, last }]
  })
}

/** Lines that each have an element of their own. A verse may have but one word. */
function versesAmong(passages: readonly Passage[]): ReadonlySet<Passage> {
  const lines = passages.filter(({ element, last }) => last && element.localName === 'div')
  const stanzas = Map.groupBy(lines, ({ element }) => element.parentElement).values()
  const isStanza = (all: Passage[]) =>
    all.every(({ text }) => text.length <= MAX_VERSE_LINE && /\p{L}/u.test(text)) &&
    all.some((line) => shouldTranslate(line, false))
  return new Set(stanzas.filter(isStanza).flatMap((all) => all))
}

/** All but the elements that stand in a line. Asked once for the page, as each element would take a search. */
function blocksAndHolders(root: Element): ReadonlySet<Element> {
  const found = new Set<Element>()
  for (const block of root.querySelectorAll(BLOCKS)) {
    for (let element: Element | null = block; element && !found.has(element); element = element.parentElement)
      found.add(element)
  }
  return found
}

/** In the order of the text. */
function* passagesIn(parent: Element, blocks: ReadonlySet<Element>): Generator<Passage> {
  let run: ChildNode[] = []
  let lineLength = 0
  function* endRun(): Generator<Passage> {
    const last = run.findLast((node) => textWithoutReadingAids(node).trim())
    if (last) yield { element: parent, last, ...readText(run) }
    run = []
    lineLength = 0
  }

  for (const node of parent.childNodes) {
    if (isElement(node) && node.matches(NOT_TEXT)) {
      if (node.localName === 'pre') yield* endRun()
    } else if (isElement(node) && blocks.has(node)) {
      yield* endRun()
      if (node.matches(PARAGRAPHS) && !node.querySelector('pre')) yield { element: node, ...readText([node]) }
      else yield* passagesIn(node, blocks)
    } else if (isElement(node) && node.localName === 'br') {
      // An empty line parts verses, too.
      if (lineLength === 0 || lineLength > MAX_VERSE_LINE) yield* endRun()
      else run.push(node)
      lineLength = 0
    } else if (isElement(node) || isText(node)) {
      run.push(node)
      lineLength += textWithoutReadingAids(node).trim().length
    }
  }
  yield* endRun()
}

function readText(nodes: readonly Node[]): Pick<Passage, 'text' | 'textHash' | 'prose'> {
  const hasCode = nodes.some((node) => isElement(node) && (node.matches(CODE) || node.querySelector(CODE)))
  const isWhole = nodes.length === 1 && nodes[0] && isElement(nodes[0]) && nodes[0].matches(PARAGRAPHS)
  const text = normalizeAnchorQuote(nodes.map(textInLines).join(''))
  const named = isWhole ? normalizeAnchorQuote(nodes.map(textWithoutReadingAids).join('')) : text
  return { text, textHash: hashText(named), prose: hasCode ? nodes.map(textOutsideCode).join('') : text }
}

function textInLines(node: Node): string {
  if (!isElement(node)) return textWithoutReadingAids(node)
  if (node.localName === 'br') return ' '
  const text = node.querySelector(LINE_ENDS)
    ? [...node.childNodes].map(textInLines).join('')
    : textWithoutReadingAids(node)
  return node.matches(BLOCKS) ? ` ${text} ` : text
}

function textOutsideCode(node: Node): string {
  if (isElement(node) && node.matches(CODE)) return ' '
  return isElement(node) && node.querySelector(CODE)
    ? [...node.childNodes].map(textOutsideCode).join('')
    : textWithoutReadingAids(node)
}

function shouldTranslate({ element, prose, text }: Passage, isNumbered: boolean): boolean {
  if (/^https?:\/\/\S+$/.test(text)) return false
  if (prose !== text && !/\p{L}{2}/u.test(prose)) return false
  // A short answer or the end of a verse, but neither a button's name nor a figure in a table.
  const mayBeShort = isNumbered
    ? /^h\d$/.test(element.localName) || /^["'„「『\p{Pi}\p{Pf}].*\p{L}/u.test(text)
    : /^[^\p{L}\n]*\p{L}.*\p{P}/mu.test(text) && !element.closest(CELLS)
  if (mayBeShort) return text.length >= 2
  return text.length >= 12 || /[\u3400-\u9fff]/.test(text)
}
