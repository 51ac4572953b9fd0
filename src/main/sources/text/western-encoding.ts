/** The accented letters that texts in each of these encodings are full of. Any other reading shows odd ones. */
const readings: [encoding: string, letters: RegExp][] = [
  ['windows-1252', /[àáâãäåæçèéêëíîïñóôõöøùúûüœß]/g],
  ['windows-1250', /[áäąćčďéęěíłńňóöôőřśšťúůüűýźżžß]/g],
  ['windows-1254', /[âçğıîöşûü]/g],
]
/** Their quotation marks, dashes and the like. */
const SIGNS = /[\x80\x82\x84\x85\x91-\x97\xa0\xa7\xab\xb0\xbb]/g
const FEWEST_ACCENTS = 3
const MOST_ACCENTED = 0.3
const CLEAR_SHARE = 0.7

/**
 * Accents stand alone among plain letters, where other scripts are all high bytes. With the letter that follows, each
 * would pass for a Chinese character.
 */
export function westernEncodingOf(bytes: Uint8Array): string | undefined {
  const text = Buffer.from(bytes).toString('latin1')
  const runs = text.replace(SIGNS, ' ').match(/[\x80-\xff]+/g) ?? []
  const lone = runs.filter(({ length }) => length === 1).length
  const accents = runs.join('').length
  if (lone < FEWEST_ACCENTS || lone < runs.length / 2) return undefined
  if (accents > MOST_ACCENTED * text.replace(/\s+/g, '').length) return undefined
  const [best] = readings
    .map(([encoding, letters]) => ({
      encoding,
      found: new TextDecoder(encoding).decode(bytes).match(letters)?.length ?? 0,
    }))
    .toSorted((one, other) => other.found - one.found)
  return best && best.found >= CLEAR_SHARE * accents ? best.encoding : undefined
}
