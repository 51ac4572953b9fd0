const SAMPLE_LENGTH = 4000
const KANA_SHARE_OF_JAPANESE = 0.1
/** So many letters of an alphabet say about as much as one Chinese character. */
const LETTERS_PER_CHARACTER = 4

/** The language whose letter forms and punctuation a text is set in, whatever the interface speaks. */
export function articleLanguage(text: string): 'zh-CN' | 'ja' | 'und' {
  const sample = text.trimStart().slice(0, SAMPLE_LENGTH)
  const count = (pattern: RegExp) => sample.match(pattern)?.length ?? 0
  const kana = count(/[\p{sc=Hiragana}\p{sc=Katakana}]/gu)
  const characters = kana + count(/\p{sc=Han}/gu)
  if (characters * LETTERS_PER_CHARACTER <= count(/\p{L}/gu) - characters) return 'und'
  return kana > characters * KANA_SHARE_OF_JAPANESE ? 'ja' : 'zh-CN'
}

export function isShortCjkPhrase(text: string): boolean {
  return /^[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{P}]{1,40}$/u.test(text.trim())
}

/** Hebrew, Arabic and the scripts that stand between them in Unicode. */
export function hasRightToLeftText(text: string): boolean {
  return /[\u0590-\u08ff]/.test(text)
}

export function runsRightToLeft(text: string): boolean {
  return hasRightToLeftText(/\p{L}/u.exec(text)?.[0] ?? '')
}
