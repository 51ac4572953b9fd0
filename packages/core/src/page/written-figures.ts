const FIGURES = '0123456789+=()−ijknx'
const SIGNS = { raised: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁼⁽⁾⁻ⁱʲᵏⁿˣ', lowered: '₀₁₂₃₄₅₆₇₈₉₊₌₍₎₋ᵢⱼₖₙₓ' }
/** Pages also write a minus so. */
const DASHES = /[-‐‑–]/g

/**
 * Raised or lowered figures as they are written without a layout: 10⁶ is no 106. As many signs as `text` has; undefined
 * for other words, as in 3rd.
 */
export function writtenFigures(text: string, place: keyof typeof SIGNS): string | undefined {
  const plain = text.replace(DASHES, '−')
  if (!/^[\d+=()−i-knx,\s]+$/.test(plain)) return undefined
  return plain.replace(/./gsu, (sign) => SIGNS[place][FIGURES.indexOf(sign)] ?? sign)
}

/** The ways in which a text that leaves it to the layout has a raised or lowered figure; none for other signs. */
export function plainFigures(sign: string): string {
  const at = Object.values(SIGNS)
    .find((signs) => signs.includes(sign))
    ?.indexOf(sign)
  const plain = at === undefined ? '' : FIGURES.charAt(at)
  return plain === '−' ? '−‐‑–-' : plain
}
