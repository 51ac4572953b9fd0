import { renderMarkdown, renderMarkdownWithinLines } from '#core/reader/markdown.ts'
import { sanitizeArticleContentHtml } from './sanitize.ts'

const PLACEHOLDER_ORIGIN = 'https://varelith.invalid/'

/** A message's Markdown as HTML that is safe to put into the page. */
export function renderSafeMarkdown(content: string, articleDocument?: Document): string {
  return cleaned(renderMarkdown(content), articleDocument)
}

export function renderSafeMarkdownWithinLines(content: string): string {
  return cleaned(renderMarkdownWithinLines(content))
}

function cleaned(html: string, articleDocument: Document = globalThis.document): string {
  const baseUrl = articleDocument.location?.href || articleDocument.URL || PLACEHOLDER_ORIGIN
  return sanitizeArticleContentHtml(articleDocument, html, baseUrl)
}
