const LETTER = /\p{L}/u
/** Scripts that are set without blanks, and their punctuation: a line may end anywhere. */
const UNSPACED = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u3000-\u303f\u30fc\uff00-\uffef]/u
const DASH = /[\p{Pd}/]/u
const LINE_END = String.raw`(?: ?\r\n)?`
/** PDFium mostly leaves out the line end after a hyphen, so any hyphen inside a word may be one that divides it. */
const DIVISION = String.raw`(?:[\-\u00ad\u2010]${LINE_END})?`

/** Finds a query in the text of printed pages, wherever their lines happen to end. */
export function printedTextPattern(query: string): RegExp {
  return new RegExp(
    query
      .trim()
      .split(/\s+/)
      .map(wordPattern)
      .join(String.raw`\s+`),
    'giu',
  )
}

function wordPattern(word: string): string {
  return Array.from(word)
    .map(
      (sign, index, signs) => jointBetween(signs[index - 1], sign) + sign.replace(/[$()*+.?[-^{-}]/, '\\$&'),
    )
    .join('')
}

function jointBetween(before: string | undefined, after: string): string {
  if (!before) return ''
  if (UNSPACED.test(before + after) || DASH.test(before)) return LINE_END
  return LETTER.test(before) && LETTER.test(after) ? DIVISION : ''
}
