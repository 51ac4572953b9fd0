import { all, HEADINGS, oneLine, textOf } from './dom.ts'

/** Gives reference manuals that Doxygen has written plain tables of members, and each signature in one line. */
export function normalizeDoxygen(page: Document): void {
  for (const table of all(page, 'table.memberdecls'))
    for (const row of all(table, 'tr').filter((one) => one.querySelector(HEADINGS) || !textOf(one))) {
      table.before(...all(row, HEADINGS))
      row.remove()
    }
  for (const table of all(page, 'table.memname')) {
    const code = page.createElement('code')
    code.textContent = oneLine(all(table, 'td').map(textOf).join(' '))
    const line = page.createElement('p')
    line.append(code)
    table.replaceWith(line)
  }
}
