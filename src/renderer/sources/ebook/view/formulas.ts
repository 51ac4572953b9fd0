/** Marks what the view wrote into a section, and what is therefore no part of the book's text. */
export const ADDED = 'data-book-added'

const MATHML_NAMESPACE = 'http://www.w3.org/1998/Math/MathML'

/** Browsers have dropped `mfenced`, with which most books write brackets: it is spelled out as a row. */
export function spellOutFences(page: Document): void {
  function operator(sign: string): Element {
    const element = page.createElementNS(MATHML_NAMESPACE, 'mo')
    element.setAttribute(ADDED, '')
    element.textContent = sign
    return element
  }

  for (const fenced of page.querySelectorAll('mfenced')) {
    const separators = (fenced.getAttribute('separators') ?? ',').match(/\S/gu) ?? []
    for (const [at, term] of [...fenced.children].slice(1).entries()) {
      const separator = separators[at] ?? separators.at(-1)
      if (separator) term.before(operator(separator))
    }
    const row = page.createElementNS(MATHML_NAMESPACE, 'mrow')
    const [open, close] = [fenced.getAttribute('open') ?? '(', fenced.getAttribute('close') ?? ')']
    row.append(operator(open), ...fenced.childNodes, operator(close))
    fenced.replaceWith(row)
  }
}
