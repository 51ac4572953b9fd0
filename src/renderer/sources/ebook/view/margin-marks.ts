import { boxesByKind } from './box-kinds.ts'
import { setImportantStyles } from './section-frame.ts'

const SIDES = { across: ['left', 'right'], down: ['top', 'bottom'] } as const
/** What stands further out is hidden on purpose, as is what is no larger than a pixel. */
const FURTHEST = -300
const IN_LINE = { position: 'static', 'margin-inline': '0.3em' }

const isPlaced = (value: string) => value !== 'auto'
const isOutside = (value: string) => Number.parseFloat(value) < (value.endsWith('%') ? -50 : FURTHEST)

/** A style sheet may write the number. */
const isWritten = (mark: Element) =>
  /\S/.test(mark.textContent) ||
  ['::before', '::after'].some((part) => /["(]/.test(getComputedStyle(mark, part).content))

/** Whether an element between this one and the page gives it its place. */
function isHeld({ parentElement }: Element, body: HTMLElement): boolean {
  if (!parentElement || parentElement === body) return false
  const { position, transform } = getComputedStyle(parentElement)
  return position !== 'static' || transform !== 'none' || isHeld(parentElement, body)
}

/**
 * The numbers of printed pages, of lines and of notes may stand beside the text, in a margin that no page has here, and
 * measured across all pages they would pile up on one. They join the words beside which they stood. To be called before
 * the layout, which replaces the places that a book gives by those that come of them.
 */
export function joinMarginMarks(body: HTMLElement, vertical: boolean): void {
  const [along, beside] = vertical ? [SIDES.down, SIDES.across] : [SIDES.across, SIDES.down]
  function isBeside(element: HTMLElement): boolean {
    const style = getComputedStyle(element)
    if (style.position !== 'absolute' && style.position !== 'fixed') return false
    const places = along.map((side) => style[side]).filter(isPlaced)
    return (
      places.length > 0 &&
      !places.some(isOutside) &&
      !beside.some((side) => isPlaced(style[side])) &&
      style.visibility === 'visible' &&
      style.clip === 'auto' &&
      style.clipPath === 'none' &&
      ![style.width, style.height].some((size) => Number.parseFloat(size) <= 1) &&
      !isHeld(element, body)
    )
  }

  const marks = boxesByKind(body, ':not(svg, svg *, math, math *)')
    .filter(([first]) => first && isBeside(first))
    .flat()
    // A style sheet may have meant one of them alone, by its id or place.
    .filter((mark) => isBeside(mark) && isWritten(mark) && !mark.querySelector('img, svg'))
  for (const mark of marks) setImportantStyles(mark, IN_LINE)
}
