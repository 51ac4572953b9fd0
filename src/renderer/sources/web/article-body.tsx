import { useCallback, useMemo, type ComponentProps } from 'react'
import { sanitizeArticleContentHtml } from '#core/page/sanitize.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { articleLanguage } from './article-language.ts'

/** The item's text as HTML that is safe to show, whatever was stored. */
export function useArticleBodyHtml({ contentHtml, excerpt, canonicalUrl, url }: Article): string {
  return useMemo(() => {
    const html = contentHtml || paragraphOf(excerpt || t('source.emptyContent'))
    return sanitizeArticleContentHtml(document, html, canonicalUrl || url)
  }, [contentHtml, excerpt, canonicalUrl, url])
}

function paragraphOf(text: string): string {
  return Object.assign(document.createElement('p'), { textContent: text }).outerHTML
}

type ArticleBodyProps = Pick<ComponentProps<'div'>, 'onAuxClick' | 'onClick'> & {
  html: string
  /** Told of the element once the text is in it, and of a new element for each new text. */
  onShown: (body: HTMLElement) => void
}

export function ArticleBody({ html, onShown, ...listeners }: ArticleBodyProps) {
  const fill = useCallback(
    (body: HTMLElement | null) => {
      if (!body) return
      fillBody(body, html)
      onShown(body)
    },
    [html, onShown],
  )
  return <div key={html} {...listeners} ref={fill} className="reader-article-body" dir="auto" />
}

function fillBody(body: HTMLElement, html: string) {
  body.innerHTML = html
  // With the window's own class names an article could pose as a dialog and cover the reader.
  for (const element of body.querySelectorAll('[class]')) element.removeAttribute('class')
  body.lang = articleLanguage(body.textContent)
}
