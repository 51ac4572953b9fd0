import { renderMarkdown, renderMarkdownWithinLines } from '#core/reader/markdown.ts'
import { setFineType } from './fine-type.ts'
import { sanitizeArticleTree } from './sanitize.ts'
import { articleLanguage } from './written-language.ts'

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
  const tree = sanitizeArticleTree(articleDocument, html, baseUrl)
  if (!tree) return ''
  setFineType(tree, articleLanguage(tree.textContent) !== 'und')
  return tree.innerHTML
}
