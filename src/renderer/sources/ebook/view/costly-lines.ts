import { EBOOK_PARAGRAPH_BREAKS, EBOOK_TEXT_BLOCKS } from '#core/ebook/book-text.ts'
import { isElement, isText } from '#core/page/nodes.ts'
import { boxBefore } from './broken-lines.ts'

/** For one box. */
const MOST_WORK = 12_000
/** Of a letter in an endless word, and of a change of direction. An element counts once. */
const LETTER_WORK = 4
const MOST_LETTERS = MOST_WORK / LETTER_WORK
/** Anything longer is no gloss over a word, and is written into the line. A `ruby` may hold a whole paragraph's. */
const LONGEST_GLOSS = 1000
const XHTML_NAMESPACE = 'http://www.w3.org/1999/xhtml'
/** These stand in a line as one thing. */
const WHOLE = 'ruby:not([style="display: inline"]), picture, select, button, video, audio, object'

const UNSPACED = String.raw`\s\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\u3000-\u303f\uff00-\uffef`
const RIGHT_TO_LEFT = String.raw`\u0590-\u08ff\u200f\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}`
const COSTLY = new RegExp(
  [
    `(?<![^${UNSPACED}])[^${UNSPACED}]{1000,}`,
    String.raw`[\u202a-\u202e\u2066-\u2069]`,
    String.raw`[${RIGHT_TO_LEFT}](?=[^\p{L}\p{N}${RIGHT_TO_LEFT}]*(?:[^\P{L}${RIGHT_TO_LEFT}]|\p{N}))`,
  ].join('|'),
  'gu',
)

const BLOCKS = new Set([
  ...EBOOK_PARAGRAPH_BREAKS,
  ...EBOOK_TEXT_BLOCKS,
  'thead',
  'tbody',
  'tfoot',
  'colgroup',
  'col',
])
const isBlock = (node: Node) => isElement(node) && BLOCKS.has(node.localName)

function workOfText(text: string): number {
  let letters = 0
  for (const [stretch] of text.matchAll(COSTLY)) letters += stretch.length
  return LETTER_WORK * letters
}

/** Parts a text where it has made as much work as a box may. */
function piecesOf(text: string): string[] {
  const pieces: string[] = []
  let start = 0
  let room = MOST_LETTERS
  for (const { 0: stretch, index } of text.matchAll(COSTLY)) {
    let end = index
    while (index + stretch.length - end >= room) {
      end += room
      if (/[\udc00-\udfff]/.test(text.charAt(end))) end++
      pieces.push(text.slice(start, end))
      start = end
      room = MOST_LETTERS
    }
    room -= index + stretch.length - end
  }
  return [...pieces, text.slice(start)].filter(Boolean)
}

/**
 * In one paragraph, twice as many elements, changes of direction or letters without a blank can take four times as long
 * to lay out. Where there are more than anyone writes, they are shared out to boxes that leave the text as it is.
 */
export function partCostlyLines(page: Document): void {
  for (const ruby of page.querySelectorAll('ruby')) {
    if (!isEndless(ruby)) continue
    for (const part of [ruby, ...ruby.querySelectorAll('rt, rp')])
      part.setAttribute('style', 'display: inline')
  }
  workOf(page.body)
}

const isEndless = (ruby: Element) =>
  ruby.textContent.length > MOST_WORK ||
  [...ruby.childNodes].some((part) => (part.textContent ?? '').length > LONGEST_GLOSS)

/** The work that a node makes for the line in which it stands, once its own lines are parted. */
function workOf(node: Node): number {
  if (isText(node)) return workOfText(node.data)
  if (!isElement(node) || node.namespaceURI !== XHTML_NAMESPACE) return 1
  if (node.matches(WHOLE)) return 1 + node.getElementsByTagName('*').length
  let total = 1
  let line: [Node, number][] = []
  const endLine = () => {
    const work = line.reduce((sum, [, own]) => sum + own, 0)
    if (work > MOST_WORK) shareOut(node.ownerDocument, line)
    else total += work
    line = []
  }
  for (let child = node.firstChild, next; child; child = next) {
    next = child.nextSibling
    const work = workOf(child)
    if (isBlock(child)) endLine()
    else line.push([child, work])
  }
  endLine()
  return isBlock(node) ? 0 : total
}

function shareOut(page: Document, line: [Node, number][]): void {
  let box: Element | null = null
  let room = 0
  function put(node: Node, work: number, before: Node): void {
    if (!box || work > room) {
      box = boxBefore(before, 'span')
      room = MOST_WORK
    }
    box.append(node)
    room -= work
  }
  for (const [node, work] of line) {
    if (!isText(node) || work <= MOST_WORK) {
      put(node, work, node)
      continue
    }
    for (const piece of piecesOf(node.data)) put(page.createTextNode(piece), MOST_WORK, node)
    node.remove()
  }
}
