/** What a query is searched as. U+0000 is dropped: it would end a full-text phrase early. */
export function searchText(query: string): string {
  return query.replaceAll('\0', '').trim().toLocaleLowerCase('zh-CN')
}

/** The query as one full-text phrase; nothing when it is too short for a trigram index. */
export function ftsMatchExpression(query: string): string | undefined {
  const text = searchText(query)
  return /^.{3}/su.test(text) ? `"${text.replaceAll('"', '""')}"` : undefined
}

/** A pattern for `like … escape '\'` that finds the text as it stands. */
export function substringPattern(text: string): string {
  return `%${text.replaceAll(/[\\%_]/g, '\\$&')}%`
}

export function likePattern(query: string): string {
  return substringPattern(searchText(query))
}
