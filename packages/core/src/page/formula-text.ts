type Attributes = (name: string) => string | null | undefined

/** A formula in one line, as one would type it: F=m/r^3. */
export function formulaText(element: Element): string {
  const attribute = (name: string) => element.getAttribute(name)
  return formulaPart(
    element.localName,
    [...element.children].map(formulaText),
    element.textContent,
    attribute,
  )
}

/** An element of a formula, from what its children say or else its own text. */
export function formulaPart(
  name: string,
  parts: readonly string[],
  text: string,
  attribute: Attributes,
): string {
  const [base = '', second = '', third = ''] = parts
  switch (name) {
    case 'mfenced':
      return fenceSigns(attribute, parts.length)
        .map((sign, at) => sign + (parts[at] ?? ''))
        .join('')
    case 'mfrac':
      // Without a line it is no fraction, but one above the other, as in a binomial coefficient.
      if (Number.parseFloat(attribute('linethickness') ?? '') === 0) return `${base}; ${second}`
      return `${grouped(base)}/${grouped(second)}`
    case 'msup':
      return `${grouped(base)}${raised(second)}`
    case 'msub':
    case 'munder':
      return `${grouped(base)}${lowered(second)}`
    case 'mover':
      return isLetters(second) ? `${grouped(base)}${raised(second)}` : `${grouped(base)}${second}`
    case 'msubsup':
    case 'munderover':
      return `${grouped(base)}${lowered(second)}${raised(third)}`
    case 'msqrt':
      return `√${grouped(parts.join(''))}`
    case 'mroot':
      return `${grouped(base)}^(1/${grouped(second)})`
    case 'mtable':
      return parts.join('; ')
    case 'mtr':
      return parts.join(', ')
    case 'annotation':
    case 'annotation-xml':
    case 'mphantom':
      return ''
    default:
      return parts.length > 0 ? parts.join('') : wordsOf(name, text)
  }
}

/** The signs that `mfenced` puts before its first term and after each one. */
export function fenceSigns(attribute: Attributes, terms: number): string[] {
  const separators = (attribute('separators') ?? ',').match(/\S/gu) ?? []
  const between = Array.from({ length: terms - 1 }, (_, at) => separators[at] ?? separators.at(-1) ?? '')
  return [attribute('open') ?? '(', ...between, attribute('close') ?? ')']
}

const isLetters = (text: string) => /^[\p{L}\p{M}\p{N}.]+$/u.test(text)
const isSign = (text: string) => Array.from(text).length < 2
const grouped = (text: string) => (isLetters(text) || isSign(text) ? text : `(${text})`)
const lowered = (text: string) => (text ? `_${grouped(text)}` : '')
/** Primes stand above the line by themselves. */
const raised = (text: string) => (/^[′″‴'*]*$/.test(text) ? text : `^${grouped(text)}`)

/** Without the operators that are there to be heard only. */
function wordsOf(name: string, text: string): string {
  const words = text.replace(/[\u2061-\u2064]/g, '')
  return name === 'mtext' ? words : words.trim()
}
