import { oneLine } from '#shared/one-line.ts'

/** What a query is searched as. U+0000 is dropped: it would end a full-text phrase early. */
function searchText(query: string): string {
  return query.replaceAll('\0', '').trim()
}

/**
 * The query as a full-text phrase, also with single blanks, as titles are stored; nothing when it is too short for a
 * trigram index.
 */
export function ftsMatchExpression(query: string): string | undefined {
  const text = searchText(query)
  if (!/^.{3}/su.test(text)) return undefined
  const phrases = new Set([text, oneLine(text)])
  return Array.from(phrases, (phrase) => `"${phrase.replaceAll('"', '""')}"`).join(' OR ')
}

/** What stands behind a column that is to hold the query, in any case. It reads the parameter `@search`. */
export interface SubstringTest {
  sql: string
  search: string
}

export function substringTest(query: string): SubstringTest | undefined {
  const text = searchText(query)
  if (!text) return undefined
  // `like` is ten times as fast with letters, but ignores the case of ASCII ones only.
  if (/^[\0-\x7f]+$/.test(text))
    return { sql: `like @search escape '\\'`, search: `%${text.replaceAll(/[\\%_]/g, '\\$&')}%` }
  const pattern = text.replaceAll(/[*?[]|\p{LC}/gu, (sign) => {
    const forms = [sign, sign.toLowerCase(), sign.toUpperCase()]
    return `[${forms.filter(({ length }) => length === sign.length).join('')}]`
  })
  return { sql: 'glob @search', search: `*${pattern}*` }
}
