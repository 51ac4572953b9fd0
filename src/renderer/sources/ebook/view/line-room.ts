import { isText } from '#core/page/nodes.ts'
import { type PageGeometry, textArea } from './page-geometry.ts'
import { setImportantStyles } from './section-frame.ts'

/** Shares of a line's length: prose that has less than the first gets the second. */
const NARROW = 0.45
const ROOM = 0.75
/** Shorter texts, such as a signature, may stand far inside the page. */
const PROSE_LENGTH = 60

const inPixels = (length: string) => Number.parseFloat(length) || 0

/** Keeps lines inside their page, and leaves prose more than a few words a line, whatever the margins of a book. */
export function makeRoomForLines(
  body: HTMLElement,
  boxes: readonly HTMLElement[],
  geometry: PageGeometry,
  vertical: boolean,
): void {
  const line = textArea(geometry, vertical)[vertical ? 'height' : 'width']
  const pitch = line + 2 * (vertical ? geometry.margin : geometry.sideMargin)
  const sides = vertical ? ['top', 'bottom'] : ['left', 'right']
  const edges = sides.flatMap((side) => [`margin-${side}`, `padding-${side}`])

  if (
    boxes.some((box) =>
      vertical ? box.scrollHeight > box.clientHeight + 1 : box.scrollWidth > box.clientWidth + 1,
    )
  )
    wrapLines(body)

  /** The margins and padding that move a box in or out, its own first. */
  function edgesAround(box: HTMLElement) {
    const found: { holder: HTMLElement; name: string; size: number }[] = []
    for (let holder: HTMLElement | null = box; holder && holder !== body; holder = holder.parentElement) {
      const style = getComputedStyle(holder)
      for (const name of edges) found.push({ holder, name, size: inPixels(style.getPropertyValue(name)) })
    }
    return found
  }

  const changes: [HTMLElement, Record<string, string>][] = []
  for (const box of boxes) {
    const [rect] = box.getClientRects()
    if (!rect) continue
    const [from, to] = vertical ? [rect.top, rect.bottom] : [rect.left, rect.right]
    const { textIndent } = getComputedStyle(box)
    const start = from + Math.min(0, inPixels(textIndent))
    if (Math.floor(start / pitch) !== Math.floor((to - 1) / pitch)) {
      for (const { holder, name, size } of edgesAround(box))
        if (size < 0) changes.push([holder, { [name]: '0' }])
      if (textIndent.startsWith('-')) changes.push([box, { 'text-indent': '0' }])
    }
    if (to - from > NARROW * line || ![...box.childNodes].some(isProse)) continue
    const taken = edgesAround(box)
    const sum = taken.reduce((total, { size }) => total + size, 0)
    // Otherwise it stands in a table, in columns or beside a picture.
    if (to - from + sum < 0.9 * line) continue
    for (const { holder, name, size } of taken)
      if (size > 0) changes.push([holder, { [name]: `${(size / sum) * (1 - ROOM) * line}px` }])
  }
  for (const [holder, styles] of changes) setImportantStyles(holder, styles)
}

const isProse = (node: Node) => isText(node) && node.data.trim().length > PROSE_LENGTH

function wrapLines(body: HTMLElement): void {
  const whiteSpaces = [...body.querySelectorAll<HTMLElement>('*')].map(
    (element) => [element, getComputedStyle(element).whiteSpace] as const,
  )
  for (const [element, whiteSpace] of whiteSpaces) {
    if (whiteSpace === 'nowrap') setImportantStyles(element, { 'white-space': 'normal' })
    if (whiteSpace === 'pre') setImportantStyles(element, { 'white-space': 'pre-wrap' })
  }
}
