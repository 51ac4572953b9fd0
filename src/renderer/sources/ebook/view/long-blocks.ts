/**
 * Books forbid breaks inside whole sections. One that is longer than a page breaks all the same, but not before it
 * has left the rest of the last page empty.
 */
export function breakLongBlocks(kinds: readonly HTMLElement[][]): void {
  const long = kinds
    .flat()
    .filter((box) => getComputedStyle(box).breakInside !== 'auto' && box.getClientRects().length > 1)
  for (const box of long) box.setAttribute('data-book-long', '')
}
