import { useMemo, type MouseEvent } from 'react'
import { renderSafeMarkdownWithinLines } from '#core/page/safe-markdown.ts'
import { parseAssistantReference } from '#core/reader/assistant-reference.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'

/** A text that keeps its lines, with its links and emphasis shown as such. */
export function AssistantReferenceText({ text }: { text: string }) {
  const html = useMemo(() => ({ __html: renderSafeMarkdownWithinLines(text) }), [text])
  return <span dangerouslySetInnerHTML={html} />
}

function openAssistantReference(articleId: string, href: string, link: string): void {
  const reference = parseAssistantReference(href)
  if (!reference) return
  const routes = getDesktopApi()
  const opening =
    reference.kind === 'passage'
      ? routes.assistant.revealPassage({ articleId, start: reference.start, end: reference.end, link })
      : routes.annotations.discussion.open({ articleId, annotationId: reference.annotationId })
  opening.catch((error: unknown) =>
    console.warn('[assistant] reference open failed', { articleId, href, error }),
  )
}

/** Any other link to the application's own address leads nowhere: it would replace the window's page. */
export function openAssistantReferenceFromClick(event: MouseEvent, articleId: string): void {
  const link = event.target instanceof Element ? event.target.closest('a') : null
  if (link?.origin !== location.origin) return
  event.preventDefault()
  openAssistantReference(articleId, link.getAttribute('href') ?? '', link.textContent)
}
