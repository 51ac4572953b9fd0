/** Shrinks the tables and formulas that cannot be broken to the length of a line, and formulas to their page. */
export function fitWideContent(
  body: HTMLElement,
  page: { width: number; height: number },
  vertical: boolean,
): void {
  const candidates = [...body.querySelectorAll<HTMLElement | MathMLElement>('table, math')].filter(
    (element) => !element.parentElement?.closest('table'),
  )
  if (candidates.length === 0) return
  for (const { style } of candidates) style.removeProperty('zoom')

  // A box that runs over several pages has a rectangle on each.
  const lengthOf = (element: Element | null) =>
    element?.getClientRects()[0]?.[vertical ? 'height' : 'width'] ?? 0
  const line = lengthOf(body)
  const scales = candidates.map((element) => {
    const isTable = element.localName === 'table'
    const needed = isTable ? lengthOf(element) : element[vertical ? 'scrollHeight' : 'scrollWidth']
    const room = lengthOf(element.parentElement?.closest('p, div, li, dd, blockquote, figure') ?? null)
    const pageShare = vertical ? page.width / element.scrollWidth : page.height / element.scrollHeight
    return Math.min(Math.min(room || line, line) / (needed - 1), isTable ? 1 : pageShare)
  })
  for (const [at, scale] of scales.entries()) {
    if (scale > 0 && scale < 1) candidates[at]?.style.setProperty('zoom', String(0.98 * scale))
  }
}
