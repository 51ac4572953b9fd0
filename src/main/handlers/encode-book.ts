import type { Article } from '#shared/sources/article-types.ts'
import { encodeListAhead } from '#shell/encode-ahead.ts'

/** Prepares a reply that holds a whole book, a little each turn. */
export async function encodeBookAhead({ ebook }: Article): Promise<void> {
  const { chapters, index } = ebook ?? {}
  for (const list of [chapters, index?.chapters, index?.segments, index?.paragraphs]) {
    if (list) await encodeListAhead(list)
  }
}
