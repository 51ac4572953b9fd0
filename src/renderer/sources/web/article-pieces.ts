import { nearestElement } from '#core/page/nodes.ts'
import { firstIndexWhere } from '#core/reader/bisect.ts'
import { clamp } from '#shared/clamp.ts'
import './article-pieces.css'

// A text as long as a book takes seconds to lay out. It stands in pieces of a few screens, of which the browser
// lays out only those near the viewport; the others keep a guessed height until they have been seen.

export interface Piece {
  element: HTMLElement
  /** Where it starts in the article's text. */
  start: number
}

const LONG_TEXT_CHARS = 150_000
const PIECE_EM = 160
const COLUMN_EM = 36
const LINE_EM = 1.78
const MARGIN_EM = 1.05
const PIECE = 'reader-article-piece'
const LAID_OUT = 'is-laid-out'

const piecesByBody = new WeakMap<Element, readonly Piece[]>()
/** How far down its piece an element stands. */
const sharesOfPiece = new WeakMap<Element, number>()

export function needsPieces(text: string): boolean {
  return text.length > LONG_TEXT_CHARS
}

/** Moves the blocks of `tree` into `body`, whose language is set. The same text always gives the same pieces. */
export function appendInPieces(body: HTMLElement, tree: Element): void {
  const lineChars = body.lang === 'und' ? 2 * COLUMN_EM : COLUMN_EM
  const pieces: Piece[] = []
  let offset = 0
  while (tree.firstChild) {
    const element = Object.assign(document.createElement('div'), { className: PIECE })
    pieces.push({ element, start: offset })
    let height = 0
    for (let node: Node | null = tree.firstChild; node; node = tree.firstChild) {
      const length = node.textContent?.length ?? 0
      if (node.nodeType === Node.ELEMENT_NODE) {
        if (height >= PIECE_EM && !element.lastElementChild?.matches('h1, h2, h3, h4, h5, h6')) break
        height += Math.ceil(length / lineChars) * LINE_EM + MARGIN_EM
      }
      offset += length
      element.append(node)
    }
    element.style.containIntrinsicBlockSize = `auto ${Math.round(height)}em`
  }
  for (const { element } of pieces) body.append(element)
  piecesByBody.set(body, pieces)
}

/** None for an article that is laid out whole. */
export function piecesOf(body: Element | null | undefined): readonly Piece[] {
  return (body && piecesByBody.get(body)) ?? []
}

export function pieceAround(node: Node): Piece | undefined {
  const element = nearestElement(node)?.closest(`.${PIECE}`)
  return element ? piecesOf(element.parentElement).find((piece) => piece.element === element) : undefined
}

/** Lays out the piece of a node and its neighbours before a jump there. False when the text has no pieces. */
export function layOutAround(node: Node): boolean {
  const piece = pieceAround(node)?.element
  if (!piece) return false
  const wanted = [piece.previousElementSibling, piece, piece.nextElementSibling]
  for (const { element } of piecesOf(piece.parentElement))
    element.classList.toggle(LAID_OUT, wanted.includes(element))
  return true
}

/** About where a node stands in the window while its piece is not laid out, as measuring it would make it. */
export function guessedTop(node: Node): number | null {
  const element = nearestElement(node)
  const piece = element?.closest(`.${PIECE}`)
  if (!element || !piece || element.checkVisibility({ contentVisibilityAuto: true })) return null
  const share = sharesOfPiece.getOrInsertComputed(element, () => {
    const blocks = [...piece.children]
    return blocks.findIndex((block) => block.contains(element)) / blocks.length
  })
  const { top, height } = piece.getBoundingClientRect()
  return top + height * Math.max(0, share)
}

/** Scroll positions as they would be if all pieces were equally high: the same in every visit, whichever were seen. */
export function evenScroll(pieces: readonly Piece[], viewport: HTMLElement) {
  const maxTop = () => viewport.scrollHeight - viewport.clientHeight
  const max = maxTop()
  const step = max / pieces.length
  const topOf = ({ element }: Piece) =>
    element.getBoundingClientRect().top - viewport.getBoundingClientRect().top + viewport.scrollTop

  function stretchOf(index: number) {
    const [piece, next] = [pieces[index], pieces[index + 1]]
    const from = piece && index > 0 ? Math.min(topOf(piece), maxTop()) : 0
    return { from, length: Math.min(next ? topOf(next) : Infinity, maxTop()) - from }
  }

  function toSource(scrollTop: number) {
    if (scrollTop >= maxTop() - 1) return max
    const index = Math.max(0, firstIndexWhere(pieces, (piece) => topOf(piece) > scrollTop) - 1)
    const { from, length } = stretchOf(index)
    return (index + (scrollTop - from) / length) * step
  }

  function fromSource(evenTop: number) {
    const index = clamp(Math.floor(evenTop / step), 0, pieces.length - 1)
    const piece = pieces[index]
    if (piece) layOutAround(piece.element)
    const { from, length } = stretchOf(index)
    return from + (evenTop / step - index) * length
  }

  return { max, toSource, fromSource }
}
