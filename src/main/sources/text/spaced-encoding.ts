/** Bytes of Cyrillic letters also pass for fractions and for the unseen marks of Arabic texts. */
const LETTER = String.raw`[\p{L}\p{M}\p{N}\u200e\u200f]`
const anyOf = (words: string) => new RegExp(`(?<!${LETTER})(?:${words})(?!${LETTER})`, 'gu')

/** Its bytes pass for Hebrew words now and then. */
const CYRILLIC = 'windows-1251'
/** What no page in these languages goes without, and hardly any other reading of the same bytes contains. */
const habits: [encoding: string, words: RegExp][] = [
  ['windows-1253', anyOf('και|του|της|την|που|από|ήταν')],
  ['windows-1255', anyOf('את|של|על|לא|הוא|היה|אל')],
  ['windows-1256', anyOf('في|من|على|إلى|كان|كانت|است|این|بود|برای|که')],
  ['koi8-r', anyOf('не|на|он|она|что|как|его|было')],
  [CYRILLIC, anyOf('і|в|и|не|на|по|от|до|за|что|как|та|що|для|від|се|да|је')],
  ['windows-874', /ที่|และ|เป็น|ไม่|ใน|การ|ของ/g],
]
const FEWEST = 3
/** So many letters, at most, for each word found. */
const DENSITY = 200
/** The least share of letters among all signs that need an encoding. */
const LETTERS = 0.9

/** The encoding of a Greek, Hebrew, Arabic, Persian or Thai text, or of a Russian one from before Windows. */
export function spacedEncodingOf(bytes: Uint8Array): string | undefined {
  const [best] = habits
    .map(([encoding, words]) => {
      const text = new TextDecoder(encoding).decode(bytes)
      const isPossible = !text.includes('\ufffd')
      return { encoding, text, found: isPossible ? (text.match(words)?.length ?? 0) : 0 }
    })
    .toSorted((one, other) => other.found - one.found)
  if (!best || best.encoding === CYRILLIC) return undefined
  const signs = best.text.replace(/\p{ASCII}+/gu, '')
  const letters = signs.replace(/[^\p{L}\p{M}]+/gu, '')
  const isClear = best.found >= Math.max(FEWEST, signs.length / DENSITY)
  return isClear && letters.length >= LETTERS * signs.length ? best.encoding : undefined
}
