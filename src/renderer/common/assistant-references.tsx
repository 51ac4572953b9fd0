import type { MouseEvent, ReactNode } from 'react'
import { parseAssistantReference } from '#core/reader/assistant-reference.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'

/** Plain text in which only the links to passages and discussions are links. */
export function AssistantReferenceText({ text }: { text: string }): ReactNode {
  return text.split(/(\[[^[\]\n]+\]\(#[^)\s]+\))/).map((piece, index) => {
    const [, label, href] = (index % 2 === 1 && /^\[([^\]]+)\]\((.+)\)$/.exec(piece)) || []
    return href && parseAssistantReference(href) ? (
      <a key={index} href={href}>
        {label}
      </a>
    ) : (
      piece
    )
  })
}

function openAssistantReference(articleId: string, href: string): void {
  const reference = parseAssistantReference(href)
  if (!reference) return
  const routes = getDesktopApi()
  const opening =
    reference.kind === 'passage'
      ? routes.assistant.revealPassage({ articleId, start: reference.start, end: reference.end })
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
  openAssistantReference(articleId, link.getAttribute('href') ?? '')
}
