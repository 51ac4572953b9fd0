import { useCallback, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { setReadingAidsApart } from '#core/page/reading-aids.ts'
import { sanitizeArticleTree } from '#core/page/sanitize.ts'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { hideAfterHead } from './article-head.ts'
import { articleLanguage, isShortCjkPhrase, hasRightToLeftText, runsRightToLeft } from './article-language.ts'

type ArticleBodyProps = Pick<ComponentProps<'div'>, 'onAuxClick' | 'onClick'> & {
  baseUrl: string
  /** A translation is arriving: the text cannot be selected. */
  busy: boolean
  headOnly: boolean
  /** Cleaned here, whatever was stored. */
  html: string
  /** Told of the element once the text is in it, and of a new element for each new text. */
  onShown: (body: HTMLElement) => void
}

const TEXT_BLOCKS = 'p, h1, h2, h3, h4, h5, h6, figcaption, dt, dd, th, td'

export function sourceArticleBodyHtml({ contentHtml, excerpt }: Article): string {
  if (contentHtml) return contentHtml
  return Object.assign(document.createElement('p'), { textContent: excerpt || t('source.emptyContent') })
    .outerHTML
}

export function ArticleBody({ baseUrl, busy, headOnly, html, onShown, ...listeners }: ArticleBodyProps) {
  const bodyRef = useRef<HTMLElement>(null)
  const fill = useCallback(
    (body: HTMLElement | null) => {
      bodyRef.current = body
      if (!body) return
      fillBody(body, sanitizeArticleTree(document, html, baseUrl))
      onShown(body)
    },
    [baseUrl, html, onShown],
  )
  useLayoutEffect(
    () => (headOnly && bodyRef.current ? hideAfterHead(bodyRef.current) : undefined),
    [headOnly],
  )
  return (
    <div
      key={baseUrl + html}
      {...listeners}
      ref={fill}
      className={classNames('reader-article-body', busy && 'is-translation-select-disabled')}
      aria-busy={busy || undefined}
    />
  )
}

function fillBody(body: HTMLElement, tree: Element | null) {
  if (!tree) return
  // With the window's own class names an article could pose as a dialog and cover the reader.
  for (const element of tree.querySelectorAll('[class]')) element.removeAttribute('class')
  // What is folded away could show neither its highlights nor a search match.
  for (const details of tree.querySelectorAll('details')) details.open = true

  setReadingAidsApart(tree)

  const text = tree.textContent
  body.lang = articleLanguage(text)
  if (hasRightToLeftText(text)) setDirections(body, tree)
  // Chinese and Japanese have no italics: they stress a phrase with dots.
  if (body.lang !== 'und') {
    for (const stress of tree.querySelectorAll('em')) {
      if (isShortCjkPhrase(stress.textContent)) stress.className = 'is-dotted'
    }
  }
  for (const image of tree.querySelectorAll('img')) {
    image.addEventListener('error', () => image.classList.add('is-missing'))
  }
  while (tree.firstChild) body.append(tree.firstChild)
}

/** An article that names no direction gets that of its text, and so does each of its blocks. */
function setDirections(body: HTMLElement, tree: Element) {
  body.dir = runsRightToLeft(tree.textContent) ? 'rtl' : 'ltr'
  for (const block of tree.querySelectorAll(TEXT_BLOCKS)) {
    if (!block.closest('[dir]')) block.setAttribute('dir', 'auto')
  }
}
