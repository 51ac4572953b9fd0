import type { WrappedPdfiumModule } from '@embedpdf/pdfium'

const codes = (first: number, signs: string) =>
  Array.from(signs, (sign, at) => [String.fromCharCode(first + at), sign] as const)

/** By their codes in the two encodings of TeX. The first has its own signs in the place of rare ASCII ones. */
const [OLDER, NEWER] = [
  [
    ...codes(0x0b, 'ﬀﬁﬂﬃﬄı'),
    ...codes(0x19, 'ßæœøÆŒØ'),
    ...Object.entries({ '"': '”', '\\': '“', '{': '–', '|': '—' }),
  ],
  [
    ...codes(0x10, '“”„«»–—'),
    ...codes(0x19, 'ı'),
    ...codes(0x1b, 'ﬀﬁﬂﬃﬄ'),
    ...codes(0x80, 'ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£'),
    ...Object.entries({ '×': 'Œ', ß: 'ẞ', '÷': 'œ', ÿ: 'ß' }),
  ],
].map((signs) => new Map(signs.map(([code, sign]) => [code, sign.normalize('NFKC')])))

const hasSign = (code: string) => OLDER?.has(code) || NEWER?.has(code)
/** Its ligatures and quotation marks begin here, and those of the older one before it. */
const NEWER_START = '\u0010'
/** "ß" in the older one, also after a word break. In the newer one it is "ı", which follows no vowel. */
const SHARP_OR_DOTLESS = '\u0019'
const AFTER_VOWEL = /(?<=[aeiou](?:-\P{L}{0,4}\n)?)\p{Cc}/giu
/** Beside a letter. */
const LIGATURE = /(?<=\p{L})\p{Cc}|\p{Cc}(?=\p{Ll})/gu
const ASCII = /[!-~]/
const WORD = /\p{Ll}{4,}/gu
/** On a page; the fonts of formulas, which have other signs there, hold fewer. */
const FEWEST_WORDS = 2

/**
 * Older papers draw each letter as a picture and name none. PDFium then gives the codes of their fonts, which tell
 * letters, but no ligatures, quotation marks and dashes. Gives what these stand for, by their indexes.
 */
export function readTypesetSigns(
  pdfium: WrappedPdfiumModule,
  text: number,
  given: string,
): ReadonlyMap<number, string> {
  const fonts = new Map<number, number>()
  function fontAt(index: number): number {
    const object = pdfium.FPDFText_GetTextObject(text, index)
    const font = fonts.get(object) ?? pdfium.FPDFTextObj_GetFont(object)
    fonts.set(object, font)
    return font
  }
  const isNameless = (font: number) => pdfium.FPDFFont_GetBaseFontName(font, 0, 0) <= 1
  const ligatures = given
    .matchAll(LIGATURE)
    .filter(({ 0: code, index }) => hasSign(code) && pdfium.FPDFText_IsGenerated(text, index) === 0)
    .map(({ 0: code, index }) => ({ code, font: fontAt(index) }))
    .filter(({ font }) => isNameless(font))
    .toArray()
  if (ligatures.length === 0) return new Map()

  const encoding = ligatures.some(({ code }) => code < NEWER_START) ? OLDER : NEWER
  const words = Map.groupBy(given.matchAll(WORD), ({ index }) => fontAt(index))
  const isOfWords = (font: number) => isNameless(font) && (words.get(font)?.length ?? 0) >= FEWEST_WORDS
  const withLigatures = new Set(ligatures.map(({ font }) => font))
  // That of listings has the ASCII ones.
  const hasOwnSigns = (code: string, font: number) =>
    encoding === NEWER || !ASCII.test(code) || withLigatures.has(font)
  const afterVowels = new Set(given.matchAll(AFTER_VOWEL).map(({ index }) => index))
  const signs = new Map<number, string>()
  for (const [index, code] of given.split('').entries()) {
    const isSharp = code === SHARP_OR_DOTLESS && afterVowels.has(index)
    const sign = (isSharp ? OLDER : encoding)?.get(code)
    if (!sign || pdfium.FPDFText_IsGenerated(text, index) === 1) continue
    const font = fontAt(index)
    if (isOfWords(font) && hasOwnSigns(code, font)) signs.set(index, sign)
  }
  return signs
}
