import type { BookSource } from '#core/ebook/book-source.ts'
import { settledLanguage } from '#core/page/written-language.ts'

/** Longer sections take too long to unpack for it. */
const MAX_SECTION_BYTES = 500_000

/** The language of a book's longest section. Its short ones, such as a list of chapters, seldom tell theirs. */
export async function bookLanguage(book: BookSource): Promise<string | undefined> {
  const { metadata, sections } = book
  const longest = sections
    .filter(({ size }) => size < MAX_SECTION_BYTES)
    .toSorted((one, other) => other.size - one.size)[0]
  const markup = longest && (await book.loadText(longest.id).catch(() => null))
  const text = markup?.replace(/<(head|style|script)\b.*?<\/\1>|<[^>]*>/gis, '')
  return text ? settledLanguage(metadata.language, text) : metadata.language
}
