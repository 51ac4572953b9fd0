import { resolveHttpUrl } from '#core/reader/urls.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { addressesIn } from '#shared/web-addresses.ts'

/** What the reader has written about the item, and asked. */
function readersTexts({ annotations, readerChatState }: Article): string[] {
  const comments = annotations.flatMap((annotation) => annotation.comments)
  const messages = readerChatState?.sessions.flatMap((session) => session.messages) ?? []
  return [
    ...comments.filter(({ author }) => author.kind === 'user'),
    ...messages.filter(({ role }) => role === 'user'),
  ].map(({ content }) => content)
}

/**
 * Whether exactly this address stands in the item or in what its reader has written. One that only begins like it
 * may say more than either did.
 */
export function isNamedAddress(article: Article, address: string): boolean {
  const base = resolveHttpUrl(article.canonicalUrl, '') ?? article.url
  const pages = [article.contentHtml ?? '', ...(article.ebook?.chapters ?? []).map(({ html }) => html ?? '')]
  const isIt = (written: string) => URL.parse(written.replaceAll('&amp;', '&'), base)?.href === address
  return (
    [article.url, article.canonicalUrl].some(isIt) ||
    pages.some((html) => html.matchAll(/ href="([^"]*)"/g).some(([, href = '']) => isIt(href))) ||
    [...pages, ...readersTexts(article)].some((text) => addressesIn(text).some(isIt))
  )
}
