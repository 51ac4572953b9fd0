import { all, classOf, rename } from './dom.ts'
import { calloutName, notesName } from './furniture-names.ts'

/** Tables that only place things become plain boxes, notes in the margin asides, and boxed remarks quotations. */
export function normalizeBoxes(page: Document): void {
  for (const table of all(page, 'table').filter(isLayoutTable)) {
    const parts = all(table, 'caption, tbody, tfoot, tr, td, th').filter(
      (part) => part.closest('table') === table,
    )
    for (const part of [table, ...parts]) rename(part, 'div')
  }
  for (const note of all(page, 'span:is(.sidenote, .marginnote)')) {
    note.prepend(' (')
    note.append(')')
    rename(note, 'small')
  }
  for (const box of all(page, 'aside, div[class]')) {
    const isRemark =
      calloutName.test(classOf(box)) ||
      (box.localName === 'aside' && box.matches('[role=note], .note, .tip, .warning'))
    if (isRemark && !notesName.test(classOf(box)) && !box.closest('blockquote')) rename(box, 'blockquote')
  }
}

function isLayoutTable(table: Element): boolean {
  const rows = all(table, 'tr')
  if (table.matches('[role=presentation]') || table.querySelector('table, h1, h2, h3'))
    return !table.querySelector(':scope > thead')
  if (table.querySelector('th, caption')) return false
  return (
    rows.length < 2 ||
    rows.every((row) => row.childElementCount < 2) ||
    all(table, 'td').some((cell) => cell.textContent.length > 2000)
  )
}
