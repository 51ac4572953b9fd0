import { hash } from 'node:crypto'
import { JSDOM, VirtualConsole } from 'jsdom'
import { sanitizeArticleContentHtml } from '#core/page/sanitize.ts'
import { isChallengePage, isScriptPlaceholder, textWeight } from '#main/articles/web/page-signs.ts'
import { findArticleBody } from './article-body.ts'
import { writeArticleHtml } from './article-html.ts'
import { normalizeCodeBlocks } from './code-blocks.ts'
import { decodePage } from './decode-page.ts'
import { all, comparable, HEADINGS, oneLine, textOf } from './dom.ts'
import { normalizeFormulas } from './formulas.ts'
import { removeNamedFurniture, removeUnnamedFurniture, removeUnseen } from './furniture.ts'
import { collectFootnotes, normalizeLinks, settleInnerLinks } from './inner-links.ts'
import { type PageFacts, readPageFacts } from './page-facts.ts'
import { normalizePictures } from './pictures.ts'

export interface PageSource {
  /** The bytes as they were sent, or the markup that a browser has left. */
  content: Uint8Array | string
  charset?: string
  url: string
  /** Whether it came from the private network. */
  isPrivate: boolean
}

export interface ExtractedPage {
  facts: PageFacts
  contentHtml: string
  contentHash: string
  /** How much text the article has; see `textWeight`. */
  weight: number
  isChallenge: boolean
  /** Whether a browser may well find more than this. */
  needsScripts: boolean
}

const EXCERPT_LENGTH = 200

/** Finds the article of a page and what the page says about it. */
export async function extractPage({ content, charset, url, isPrivate }: PageSource): Promise<ExtractedPage> {
  const { window } = new JSDOM('<!doctype html>', { url, virtualConsole: new VirtualConsole() })
  const markup = typeof content === 'string' ? content : decodePage(content, charset)
  const page = new window.DOMParser().parseFromString(markup, 'text/html')
  const facts = readPageFacts(page, url)

  normalizeFormulas(page)
  normalizePictures(page, isPrivate)
  normalizeCodeBlocks(page)
  normalizeLinks(page, [url.replace(/#.*/, ''), facts.canonicalUrl])
  removeUnseen(page.body)
  const shownText = textOf(page.body)
  const footnotes = collectFootnotes(page)
  removeNamedFurniture(page.body)
  const article = findArticleBody(page) ?? page.createElement('div')
  removeUnnamedFurniture(article)
  removeTitle(article, facts.title)

  const html = writeArticleHtml(article, settleInnerLinks(article, footnotes, url))
  const text = textOf(article)
  return {
    facts: { ...facts, excerpt: facts.excerpt ?? oneLine(text.slice(0, EXCERPT_LENGTH)).toWellFormed() },
    contentHtml: sanitizeArticleContentHtml(window.document, html, url),
    contentHash: hash('sha256', text),
    weight: isScriptPlaceholder(text) ? 0 : textWeight(text),
    isChallenge: isChallengePage(facts.title, text) || isChallengePage(facts.title, shownText),
    needsScripts: false,
  }
}

/** The reader shows the title above the text. */
function removeTitle(article: Element, title: string): void {
  all(article, HEADINGS)
    .slice(0, 3)
    .find((heading) => comparable(textOf(heading)) === comparable(title))
    ?.remove()
}
