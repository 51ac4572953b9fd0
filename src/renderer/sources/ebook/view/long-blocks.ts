import { INLINE } from './box-kinds.ts'

/** An element that mostly stands in a line and holds no more than this is no longer than a page. */
const PHRASE_LENGTH = 200

/**
 * Books forbid breaks inside whole sections. One that is longer than a page breaks all the same, but not before it
 * has left the rest of the last page empty.
 */
export function breakLongBlocks(body: HTMLElement, kinds: readonly HTMLElement[][]): void {
  const passages = [...body.querySelectorAll(INLINE)].filter(
    ({ textContent }) => textContent.length > PHRASE_LENGTH,
  )
  const long = [...kinds.flat(), ...passages].filter(
    (box) => getComputedStyle(box).breakInside !== 'auto' && box.getClientRects().length > 1,
  )
  for (const box of long) box.setAttribute('data-book-long', '')
}
