import type { Size } from './large-pictures.ts'
import { setImportantStyles } from './section-frame.ts'

const INLINE =
  'a, abbr, b, br, cite, code, em, font, i, img, q, rp, rt, ruby, s, small, span, strong, sub, sup, u, video, svg, svg *, math, math *'
/** Each round frees what the last one has uncovered. */
const MAX_ROUNDS = 8
/** Out of the flow stands a caption or a number; more than that is the text itself. */
const CAPTION_LENGTH = 200

/** The boxes that may hold lines or pictures. */
export function filledBoxes(body: HTMLElement): HTMLElement[] {
  return [...body.querySelectorAll<HTMLElement>(`:not(${INLINE})`)].filter(
    (box) => /\S/.test(box.textContent) || box.querySelector('img, svg'),
  )
}

/**
 * Books are made for pages that scroll, or for one size of type. A box that would cut its text off, lay it over the next
 * or keep it from going on on another page grows with it instead.
 */
export function freeConfinedText(boxes: readonly HTMLElement[], page: Size, vertical: boolean): void {
  const [extent, scrollExtent, clientExtent] = vertical
    ? (['width', 'scrollWidth', 'clientWidth'] as const)
    : (['height', 'scrollHeight', 'clientHeight'] as const)
  const grown = { [extent]: 'auto', [`max-${extent}`]: 'none' }
  let waiting = [...boxes]

  /** Null for a box that lets its text run. */
  function freedom(box: HTMLElement): Record<string, string> | null {
    const { display, fontSize, position } = getComputedStyle(box)
    const rects = box.getClientRects()
    const isConfined = isOutOfFlow(position)
      ? holdsText(box)
      : rects.length === 1
        ? (rects[0]?.[extent] ?? 0) > page[extent] + 1
        : // The pictures in it have been made smaller.
          rects.length > 1 && !/\S/.test(box.textContent)
    if (!isConfined && box[scrollExtent] - box[clientExtent] <= Number.parseFloat(fontSize)) return null
    if (isOutOfFlow(position) && !isConfined) return null
    return {
      ...grown,
      'break-inside': 'auto',
      overflow: 'visible',
      contain: 'none',
      '-webkit-line-clamp': 'none',
      ...(isOutOfFlow(position) && { position: 'static' }),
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

const isOutOfFlow = (position: string) => position === 'absolute' || position === 'fixed'

function holdsText({ parentElement, textContent }: HTMLElement): boolean {
  if (textContent.length > CAPTION_LENGTH) return true
  if (!parentElement || parentElement.textContent.length <= CAPTION_LENGTH) return false
  const first = [...parentElement.children].find((child) => /\S/.test(child.textContent))
  return first !== undefined && isOutOfFlow(getComputedStyle(first).position)
}
