/**
 * Books forbid breaks inside whole sections. One that is longer than a page breaks all the same, but not before it
 * has left the rest of the last page empty.
 */
export function breakLongBlocks(body: HTMLElement): void {
  const long: Element[] = []
  for (let level: Element[] = [body]; level.length > 0; long.push(...level)) {
    level = level.flatMap(({ children }) =>
      [...children].filter((child) => child.getClientRects().length > 1),
    )
  }
  const unbroken = long.filter((element) => getComputedStyle(element).breakInside !== 'auto')
  for (const element of unbroken) element.setAttribute('data-book-long', '')
}
