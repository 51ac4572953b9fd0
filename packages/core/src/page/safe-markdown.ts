import { renderMarkdown, renderMarkdownWithinLines } from '#core/reader/markdown.ts'
import { setFineType } from './fine-type.ts'
import { sanitizeArticleTree } from './sanitize.ts'
import { articleLanguage } from './written-language.ts'

const PLACEHOLDER_ORIGIN = 'https://varelith.invalid/'
const WEB_LINK = '#web:'

/** A message's Markdown as HTML that is safe to put into the page. */
export function renderSafeMarkdown(content: string, articleDocument?: Document): string {
  return cleaned(renderMarkdown(content), articleDocument)
}

export function renderSafeMarkdownWithinLines(content: string): string {
  return cleaned(renderMarkdownWithinLines(content))
}

function cleaned(html: string, articleDocument: Document = globalThis.document): string {
  const baseUrl = articleDocument.location?.href || articleDocument.URL || PLACEHOLDER_ORIGIN
  const body = sanitizeArticleTree(articleDocument, html, baseUrl)
  if (!body) return ''
  setFineType(body, articleLanguage(body.textContent) !== 'und')
  for (const link of body.querySelectorAll('a[rel]')) showDestination(link)
  return body.innerHTML
}

/**
 * A model can be talked into a link that carries a reader's notes away in its address. So it says whereto it leads,
 * looks like no reference, and holds an address that no browser would open before `webLinkTarget` was asked for it.
 */
function showDestination(link: Element): void {
  const url = URL.parse(link.getAttribute('href') ?? '')
  for (const name of ['href', 'rel']) link.removeAttribute(name)
  if (!url) return link.replaceWith(...link.childNodes)
  link.setAttribute('href', WEB_LINK + encodeURIComponent(url.href))
  link.setAttribute('title', url.href)
  link.className = 'message-web-link'
  // Signs that turn the direction of text end with the label.
  const label = link.ownerDocument.createElement('bdi')
  label.append(...link.childNodes)
  link.append(label)
  if (label.textContent === url.href) return
  const host = link.ownerDocument.createElement('small')
  host.textContent = url.host
  link.append(' ', host)
}

/** The web address to which a message's link leads; null for any other link. */
export function webLinkTarget(href: string): string | null {
  return href.startsWith(WEB_LINK) ? decodeURIComponent(href.slice(WEB_LINK.length)) : null
}
