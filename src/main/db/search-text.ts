/** What a query is searched as. U+0000 is dropped: it would end a full-text phrase early. */
export function searchText(query: string): string {
  return query.replaceAll('\0', '').trim().toLocaleLowerCase('zh-CN')
}

/** The query as one full-text phrase; nothing when it is too short for a trigram index. */
export function ftsMatchExpression(query: string): string | undefined {
  const text = searchText(query)
  return /^.{3}/su.test(text) ? `"${text.replaceAll('"', '""')}"` : undefined
}

/** A substring pattern for `like … escape '\'`. */
export function likePattern(query: string): string {
  return `%${searchText(query).replaceAll(/[\\%_]/g, '\\$&')}%`
}
