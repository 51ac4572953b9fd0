import { isFilled } from './box-kinds.ts'
import type { Size } from './large-pictures.ts'
import { setImportantStyles } from './section-frame.ts'

/** Each round frees what the last one has uncovered. */
const MAX_ROUNDS = 8
/** The share of a page that may stay empty before a clipped box, which can't be divided and moves on as a whole. */
const LARGEST_GAP = 0.25
/** Beside a picture or out of the flow stands a caption or a number; more than that is the text itself. */
const CAPTION_LENGTH = 200

/**
 * Books are made for pages that scroll, or for one size of type. A box that would cut its text off, lay it over the next
 * or keep it from going on on another page grows with it instead.
 */
export function freeConfinedText(kinds: readonly HTMLElement[][], page: Size, vertical: boolean): void {
  const [extent, scrollExtent, clientExtent] = vertical
    ? (['width', 'scrollWidth', 'clientWidth'] as const)
    : (['height', 'scrollHeight', 'clientHeight'] as const)
  const grown = { [extent]: 'auto', [`max-${extent}`]: 'none' }
  let waiting = kinds
    .filter(([first]) => first && mayConfine(first, extent))
    .flat()
    .filter(isFilled)

  /** Null for a box that lets its text run, or that hides it on purpose. */
  function freedom(box: HTMLElement): Record<string, string> | null {
    const { breakInside, display, fontSize, overflow, position } = getComputedStyle(box)
    const rects = box.getClientRects()
    const isApart = isOutOfFlow(position)
    if (isApart ? !holdsText(box) : box[clientExtent] === 0 && overflow !== 'visible') return null
    // One of no set size hides nothing: it is clipped to stand beside a picture, or to hold its floats.
    const mayDivide = !isSized(box, extent) && !display.startsWith('inline') && breakInside === 'auto'
    const room = page[extent] * (overflow !== 'visible' && mayDivide && isPassage(box) ? LARGEST_GAP : 1)
    const isWhole = rects.length === 1 && (rects[0]?.[extent] ?? 0) > room + 1
    const overflows = box[scrollExtent] - box[clientExtent] > Number.parseFloat(fontSize)
    // The pictures in it have been made smaller.
    const isHollow = rects.length > 1 && !/\S/.test(box.textContent)
    if (!isApart && !isWhole && !overflows && !isHollow) return null
    return {
      ...grown,
      'break-inside': 'auto',
      overflow: 'visible',
      contain: 'none',
      '-webkit-line-clamp': 'none',
      ...(isApart && { position: 'static' }),
      // Unlike a plain block, it still holds its floats.
      ...(/^(?:block|inline-block|-webkit-box)$/.test(display) && { display: 'flow-root' }),
    }
  }

  for (let round = 0; round < MAX_ROUNDS; round++) {
    const freed = new Map(
      waiting.flatMap((box) => {
        const styles = freedom(box)
        return styles ? [[box, styles]] : []
      }),
    )
    if (freed.size === 0) return
    waiting = waiting.filter((box) => !freed.has(box))
    for (const [box, styles] of freed) {
      setImportantStyles(box, styles)
      // A page on which each line had its place.
      if (styles['position'] && box.parentElement?.matches('body *'))
        setImportantStyles(box.parentElement, grown)
    }
  }
}

/** Anything else grows with its text and goes on on the next page. */
function mayConfine(box: HTMLElement, extent: keyof Size): boolean {
  const { contain, display, overflow, position } = getComputedStyle(box)
  return (
    overflow !== 'visible' ||
    contain !== 'none' ||
    isOutOfFlow(position) ||
    /^(?:inline-|-webkit)/.test(display) ||
    isSized(box, extent)
  )
}

function isSized(box: HTMLElement, extent: keyof Size): boolean {
  const sizes = box.computedStyleMap()
  return String(sizes.get(extent)) !== 'auto' || String(sizes.get(`max-${extent}`)) !== 'none'
}

/** A picture stays with its caption. */
const isPassage = ({ localName, textContent }: HTMLElement) =>
  localName !== 'figure' && textContent.length > CAPTION_LENGTH

const isOutOfFlow = (position: string) => position === 'absolute' || position === 'fixed'

/** Some books place each line of a page by itself. */
function holdsText({ parentElement, textContent }: HTMLElement): boolean {
  if (textContent.length > CAPTION_LENGTH) return true
  const around = parentElement?.textContent.length ?? 0
  if (!parentElement || around <= CAPTION_LENGTH) return false
  // Where a heading is hidden so, what follows it is not.
  const sample = [...parentElement.children].filter((child) => /\S/.test(child.textContent)).slice(0, 3)
  return sample.every((child) => isOutOfFlow(getComputedStyle(child).position))
}
