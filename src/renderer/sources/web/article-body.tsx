import { useCallback, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { setFineType } from '#core/page/fine-type.ts'
import { alignFormulaColumns } from '#core/page/formula-columns.ts'
import { settleLanguages } from '#core/page/named-language.ts'
import { setReadingAidsApart } from '#core/page/reading-aids.ts'
import { hasRightToLeftText, runsRightToLeft } from '#core/page/right-to-left.ts'
import { sanitizeArticleTree } from '#core/page/sanitize.ts'
import { articleLanguage } from '#core/page/written-language.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import { partCostlyLines } from '#renderer/common/costly-lines.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { hideAfterHead } from './article-head.ts'
import { appendInPieces, needsPieces, piecesOf } from './article-pieces.ts'

type ArticleBodyProps = Pick<ComponentProps<'div'>, 'onAuxClick' | 'onClick'> & {
  baseUrl: string
  /** A translation is arriving: the text cannot be selected. */
  busy: boolean
  /** It is one run of blocks into which nothing is written later, as a text file is. */
  divisible: boolean
  headOnly: boolean
  /** Cleaned here, whatever was stored. */
  html: string
  /** Told of the element once the text is in it, and of a new element for each new text. */
  onShown: (body: HTMLElement) => void
}

/** Words in a table that need lines of some length. */
const LONG_CELL_CHARS = 40
/** A time, a date or a measure in a table, as "12:30 PM" or "19 × 102". */
const MEASURE = /^(?=.*\d)[ -\u024f\u2000-\u22ff]{1,10}$/
const TEXT_BLOCKS = 'p, h1, h2, h3, h4, h5, h6, figcaption, dt, dd, th, td'
/** Any markup but a few harmless tags without attributes. */
const MORE_THAN_PROSE = /<(?!\/?(?:p|h[1-6]|br|hr|em|strong|blockquote|ul|ol|li|dl|dt|dd)>)/

export function sourceArticleBodyHtml({ contentHtml, excerpt }: Article): string {
  if (contentHtml) return contentHtml
  return Object.assign(document.createElement('p'), { textContent: excerpt || t('source.emptyContent') })
    .outerHTML
}

export function ArticleBody({
  baseUrl,
  busy,
  divisible,
  headOnly,
  html,
  onShown,
  ...listeners
}: ArticleBodyProps) {
  const bodyRef = useRef<HTMLElement>(null)
  const fill = useCallback(
    (body: HTMLElement | null) => {
      bodyRef.current = body
      if (!body) return
      fillBody(body, cleanTree(html, baseUrl), divisible)
      onShown(body)
    },
    [baseUrl, divisible, html, onShown],
  )
  useLayoutEffect(
    () =>
      headOnly && bodyRef.current && piecesOf(bodyRef.current).length === 0
        ? hideAfterHead(bodyRef.current)
        : undefined,
    [headOnly],
  )
  return (
    <div
      key={baseUrl + html}
      {...listeners}
      ref={fill}
      className="reader-article-body"
      aria-busy={busy || undefined}
    />
  )
}

function cleanTree(html: string, baseUrl: string): Element | null {
  if (MORE_THAN_PROSE.test(html)) return sanitizeArticleTree(document, html, baseUrl)
  // There is nothing to clean, and finding that out node by node takes a second for a novel.
  return Object.assign(document.createElement('div'), { innerHTML: html })
}

function fillBody(body: HTMLElement, tree: Element | null, divisible: boolean) {
  if (!tree) return
  alignFormulaColumns(tree)
  // With the window's own class names an article could pose as a dialog and cover the reader.
  for (const element of tree.querySelectorAll('[class]')) element.removeAttribute('class')
  // What is folded away could show neither its highlights nor a search match. Of one name, a single one stays open.
  for (const details of tree.querySelectorAll('details')) {
    details.removeAttribute('name')
    details.open = true
  }
  for (const cell of tree.querySelectorAll('td, th')) {
    const text = cell.textContent.trim()
    if (text.length > LONG_CELL_CHARS) cell.setAttribute('data-reader-cell', 'long')
    else if (MEASURE.test(text)) cell.setAttribute('data-reader-cell', 'measure')
  }

  partCostlyLines(tree)
  setReadingAidsApart(tree)

  const text = tree.textContent
  body.lang = articleLanguage(text)
  settleLanguages(tree, body.lang)
  if (hasRightToLeftText(text)) setDirections(body, tree)
  setFineType(tree, body.lang !== 'und')
  for (const image of tree.querySelectorAll('img')) {
    image.addEventListener('error', () => image.classList.add('is-missing'))
  }
  if (divisible && needsPieces(text)) appendInPieces(body, tree)
  else while (tree.firstChild) body.append(tree.firstChild)
}

/** An article that names no direction gets that of its text, and so does each of its blocks. */
function setDirections(body: HTMLElement, tree: Element) {
  body.dir = runsRightToLeft(tree.textContent) ? 'rtl' : 'ltr'
  for (const block of tree.querySelectorAll(TEXT_BLOCKS)) {
    if (!block.closest('[dir]')) block.setAttribute('dir', 'auto')
  }
}
