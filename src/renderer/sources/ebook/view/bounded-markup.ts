import { SVG } from '#core/ebook/media-types.ts'

const MOST_LEVELS = 250
/** HTML may leave their end tags out, and they never stand in one of their own kind. */
const OPEN_ENDED = new Set(
  'area base br col dd dt embed hr img input li link meta option p rp rt source td th tr track wbr'.split(
    ' ',
  ),
)
const MOST_COLUMNS = 100
/** Of a drawing, when all that is used again is drawn in each place. */
const MOST_PARTS = 50_000
const ANIMATION = 'animate, animateMotion, animateTransform, set'
const MOST_ANIMATIONS = 100
const DATA_DRAWING = /^\s*data:image\/svg\+xml([^,]*),(.*)/is
const REFERENCE = /url\(\s*["']?#([^"')]+)/g

/** Leaves out the tags of all that is nested deeper than books are: twice the depth takes four times as long to parse. */
export function flattenDeepMarkup(text: string, isXml: boolean): string {
  const open: string[] = []
  const counts = new Map<string, number>()
  const count = (name: string, change: 1 | -1) => counts.set(name, (counts.get(name) ?? 0) + change)
  return text.replace(/<(\/?)([a-z][\w:-]*)(?![\w:-])[^<>]*>/gi, (tag, slash: string, written: string) => {
    const name = written.toLowerCase()
    if (tag.endsWith('/>') || (!isXml && OPEN_ENDED.has(name))) return tag
    if (!slash) {
      count(name, 1)
      return open.push(name) > MOST_LEVELS ? '' : tag
    }
    if (!counts.get(name)) return tag
    const level = open.length
    for (let closed; closed !== name;) {
      closed = open.pop() ?? name
      count(closed, -1)
    }
    return level > MOST_LEVELS && open.length >= MOST_LEVELS ? '' : tag
  })
}

/** Lets cells reach no further than their table. */
export function boundCells(page: Document): void {
  for (const cell of page.querySelectorAll<HTMLTableCellElement>(':is(td, th)[colspan]'))
    if (cell.colSpan > MOST_COLUMNS) cell.colSpan = MOST_COLUMNS
  for (const cell of page.querySelectorAll<HTMLTableCellElement>(':is(td, th)[rowspan]')) {
    const rows = cell.closest('table')?.rows.length ?? 1
    if (cell.rowSpan > rows) cell.rowSpan = rows
  }
}

/** A drawing of a few lines can be made of itself ten times over, and again. Such a one loses what it uses again. */
export function boundDrawings(page: Document): void {
  const parts = new Map<Element, number>()
  function partsOf(element: Element, level = 0): number {
    if (level > MOST_LEVELS) return Infinity
    const known = parts.get(element)
    if (known !== undefined) return known
    // Browsers leave out what uses itself.
    parts.set(element, 0)
    let total = 1
    for (const child of element.children) total += partsOf(child, level + 1)
    for (const used of usedBy(element)) total += partsOf(used, level + 1)
    parts.set(element, total)
    return total
  }

  const animations = page.querySelectorAll(ANIMATION)
  if (animations.length > MOST_ANIMATIONS) for (const animation of animations) animation.remove()
  let total = 0
  for (const drawing of page.querySelectorAll('svg:not(svg *)')) {
    total += partsOf(drawing)
    if (total <= MOST_PARTS) continue
    for (const element of drawing.querySelectorAll('use, pattern, marker, mask, filter')) element.remove()
  }
}

function usedBy(element: Element): Element[] {
  return [...element.attributes].flatMap(({ localName, value }) => {
    const ids =
      localName === 'href'
        ? [/^\s*#(.*)/.exec(value)?.[1]]
        : [...value.matchAll(REFERENCE)].map(([, id]) => id)
    return ids.flatMap((id) => (id && element.ownerDocument.getElementById(id)) || [])
  })
}

/** The same for a drawing that is written into its address. One that can't be read is left out. */
export function boundDataDrawing(address: string): string | null {
  const [drawing, head = '', data = ''] = DATA_DRAWING.exec(address) ?? []
  if (!drawing) return address
  try {
    const text = /;\s*base64/i.test(head) ? decodeBase64(data) : decodeURIComponent(data)
    const page = new DOMParser().parseFromString(flattenDeepMarkup(text, true), SVG)
    const size = page.querySelectorAll('*').length
    boundDrawings(page)
    for (const image of page.querySelectorAll('image, feImage')) if (usesDataDrawing(image)) image.remove()
    if (page.querySelectorAll('*').length === size) return address
    return `data:${SVG},${encodeURIComponent(new XMLSerializer().serializeToString(page))}`
  } catch {
    return null
  }
}

const decodeBase64 = (data: string) =>
  new TextDecoder().decode(Uint8Array.fromBase64(decodeURIComponent(data)))

const usesDataDrawing = ({ attributes }: Element) =>
  [...attributes].some(({ value }) => DATA_DRAWING.test(value))
