import { boxesByKind } from './box-kinds.ts'
import { setImportantStyles } from './section-frame.ts'

const SAMPLES = 8
const LONGEST_VALUE = 1000
const MOST_NESTED = 4
/** What is moved out of sight by a negative length may go any distance. */
const NUMBER = /(?<![\w.#-])\d+(?:\.\d+)?(?:e\+\d+)?/g
const ADDRESS = /url\("[^"]*"\)/g
/** The largest number that a page needs in each, in pixels. */
const LARGEST: Record<string, number> = {
  'font-size': 500,
  'line-height': 1000,
  'letter-spacing': 500,
  'word-spacing': 500,
  'text-indent': 5000,
  height: 5000,
  'min-height': 5000,
  'margin-top': 5000,
  'margin-bottom': 5000,
  'padding-top': 5000,
  'padding-bottom': 5000,
  'border-top-width': 500,
  'border-bottom-width': 500,
  'text-shadow': 255,
  'box-shadow': 255,
  filter: 255,
  'backdrop-filter': 255,
  'background-image': Infinity,
  zoom: 10,
  'grid-template-rows': 5000,
  'grid-template-columns': 5000,
  'grid-row-start': 500,
  'grid-row-end': 500,
  'grid-column-start': 500,
  'grid-column-end': 500,
}
const BARE = 'data-book-bare'

/** Takes back the styles with which a small file would hold the window up for minutes. Nothing is laid out for it. */
export function boundStyles(body: HTMLElement): void {
  for (const all of [[body], ...boxesByKind(body, '*')]) {
    const kind = all.filter((element) => 'style' in element)
    const step = Math.ceil(kind.length / SAMPLES)
    const samples = kind.filter((_, at) => at % step === 0)
    const styles: Record<string, string> = {}
    for (const style of samples.map((element) => getComputedStyle(element)))
      for (const [name, largest] of Object.entries(LARGEST))
        if (isExcessive(style.getPropertyValue(name), largest)) styles[name] = 'revert'
    if (samples[0] && isNestedTooDeep(samples[0]))
      Object.assign(styles, { display: 'block', columns: 'auto' })
    if (Object.keys(styles).length > 0) for (const element of kind) setImportantStyles(element, styles)
    if (samples.some(hasLongAddition)) for (const element of kind) element.setAttribute(BARE, '')
  }
  const sheet = body.ownerDocument.createElement('style')
  sheet.textContent = `@layer page { [${BARE}]::before, [${BARE}]::after { content: none !important } }`
  if (body.matches(`[${BARE}], :has([${BARE}])`)) body.ownerDocument.head.append(sheet)
}

function isExcessive(written: string, largest: number): boolean {
  const value = written.replace(ADDRESS, '')
  return (
    value.length > LONGEST_VALUE || value.match(NUMBER)?.some((number) => Number(number) > largest) === true
  )
}

/** Each grid or set of columns lays out those inside it several times. */
function isNestedTooDeep(element: Element): boolean {
  const isCostly = (one: Element) => {
    const { columnCount, columnWidth, display } = getComputedStyle(one)
    return display.endsWith('grid') || columnCount !== 'auto' || columnWidth !== 'auto'
  }
  if (!isCostly(element)) return false
  let levels = 0
  for (let outer = element.parentElement; outer && levels < MOST_NESTED; outer = outer.parentElement)
    if (isCostly(outer)) levels++
  return levels === MOST_NESTED
}

function hasLongAddition(element: Element): boolean {
  return ['::before', '::after'].some((part) =>
    isExcessive(getComputedStyle(element, part).content, Infinity),
  )
}
