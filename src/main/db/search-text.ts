import { oneLine } from '#shared/one-line.ts'

/** What a query is searched as. U+0000 is dropped: it would end a full-text phrase early. */
function searchText(query: string): string {
  return query.replaceAll('\0', '').trim().normalize()
}

/**
 * The query as a full-text phrase, in each way that a text may write it; nothing when it is too short for a trigram
 * index. Titles are stored with single blanks, notes with accents as they came.
 */
export function ftsMatchExpression(query: string): string | undefined {
  const text = searchText(query)
  if (!/^.{3}/su.test(text)) return undefined
  const forms = [
    text,
    text.normalize('NFD'),
    halfWidth(text),
    fullWidth(text),
    ...russianSpellings(text),
    // The index takes this capital for one of "i".
    text.replaceAll(/(?<!\p{L})ı/gu, 'I'),
  ]
  const phrases = new Set(forms.flatMap((form) => [form, oneLine(form)]).flatMap(withAnyApostrophe))
  return Array.from(phrases, (phrase) => `"${phrase.replaceAll('"', '""')}"`).join(' OR ')
}

/** Letters that many people write as one. */
const letterFamilies = [
  ['е', 'ё', 'Е', 'Ё'],
  ['i', 'I', 'İ'],
]

/** Tests whether a column holds the query, in any case and width. */
export interface SubstringTest {
  holds: (column: string) => string
  parameters: { search: string; wide?: string }
}

export function substringTest(query: string): SubstringTest | undefined {
  const text = searchText(query)
  if (!text) return undefined
  // `like` is ten times as fast with letters, but ignores the case of ASCII ones only.
  if (/^[\0-&(-\x7f]+$/.test(text))
    return {
      holds: (column) => `(${column} like @search escape '\\' or instr(${column}, @wide))`,
      parameters: {
        search: `%${text.replaceAll(/[\\%_]/g, '\\$&')}%`,
        wide: fullWidth(text.toUpperCase()),
      },
    }
  const pattern = text.replaceAll(/[*?['‘’\d０-９]|\p{LC}/gu, (sign) => {
    const family = letterFamilies.find((letters) => letters.includes(sign))
    const cases = family ?? [...withAnyApostrophe(sign), sign.toLowerCase(), sign.toUpperCase()]
    const forms = new Set(cases.flatMap((form) => [form, halfWidth(form), fullWidth(form)]))
    return `[${[...forms].filter(({ length }) => length === sign.length).join('')}]`
  })
  return { holds: (column) => `${column} glob @search`, parameters: { search: `*${pattern}*` } }
}

/** Keyboards have the straight one, printed titles the others: some programs open a word with "‘", as in "‘n’". */
function withAnyApostrophe(text: string): string[] {
  const curved = text.replaceAll("'", '’')
  const paired = curved.replaceAll(/(?<![\p{L}\p{M}\p{N}])’/gu, '‘')
  return [text, text.replaceAll(/[‘’]/g, "'"), curved.replaceAll('‘', '’'), paired]
}

/** Most people write "ё" as "е", and few words have two of them. */
export function russianSpellings(text: string): string[] {
  const plain = text.replaceAll(/ё/gi, 'е')
  const places = Array.from(plain.matchAll(/е/gi), ({ index }) => index).slice(0, 16)
  return [plain, ...places.map((at) => `${plain.slice(0, at)}ё${plain.slice(at + 1)}`)]
}

const widthOffset = 0xfee0
const shifted = (sign: string, by: number) => String.fromCharCode(sign.charCodeAt(0) + by)

/** With Latin letters, digits and signs as wide as ideographs. */
export const fullWidth = (text: string) => text.replaceAll(/[!-~]/g, (sign) => shifted(sign, widthOffset))
const halfWidth = (text: string) => text.replaceAll(/[！-～]/g, (sign) => shifted(sign, -widthOffset))
