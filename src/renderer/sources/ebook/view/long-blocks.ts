import { INLINE } from './box-kinds.ts'

/** Only inline elements with more characters than this can be longer than a page. */
const PHRASE_LENGTH = 200

/**
 * Allows page breaks inside blocks that are longer than a page. Otherwise, such a block would start on a new page, and
 * leave the rest of the previous page empty.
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
