const COLUMN_ALIGN = 'columnalign'

/**
 * Lines of an equation meet at their signs. Browsers centre every cell, whatever a table, its rows or the classes of
 * a typesetter say; a style sheet can heed what each cell says itself.
 */
export function alignFormulaColumns(root: Element): void {
  for (const table of root.querySelectorAll('mtable')) {
    for (const row of table.children) {
      for (const [at, cell] of [...row.children].entries()) {
        const side = /\btml-(left|right)\b/.exec(cell.getAttribute('class') ?? '')?.[1]
        const named = sideOf(cell, 0) ?? side ?? sideOf(row, at) ?? sideOf(table, at)
        if (named) cell.setAttribute(COLUMN_ALIGN, named)
      }
    }
  }
}

/** One word for each column, of which the last holds for all that follow. */
function sideOf(element: Element, column: number): string | undefined {
  const sides = element.getAttribute(COLUMN_ALIGN)?.match(/\S+/g) ?? []
  return sides[column] ?? sides.at(-1)
}
