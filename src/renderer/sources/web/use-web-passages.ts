import { useCallback, useEffect } from 'react'
import type { SourceReaderApp } from '#renderer/reader/app/use-source-reader-app.ts'
import type { ReaderSearchMatch, SourceReaderAdapter } from '#renderer/reader/contract.ts'
import {
  saveAssistantArticleText,
  sectionsFromHeadings,
  textAround,
} from '#renderer/reader/passages/article-text.ts'
import { resolveTextAnchor, type TextAnchor } from '#shared/text-anchor.ts'
import type { ArticleOutline } from './use-article-outline.ts'

interface WebPassagesInput {
  outline: ArticleOutline
  /** The whole article is laid out. */
  ready: boolean
  revealSpan: SourceReaderAdapter['passages']['reveal']
}

/** What the agents need of an article: its text, the surroundings of a quote, and the way to a passage. */
export function useWebPassages(
  { session }: SourceReaderApp,
  { outline, ready, revealSpan }: WebPassagesInput,
) {
  const { id: articleId, sourceType, title } = session.article
  const { text, tocItems } = outline
  const isRead = ready && session.personaAgents.length > 0

  useEffect(() => {
    if (isRead)
      saveAssistantArticleText(articleId, { text, sections: sectionsFromHeadings(text.length, tocItems) })
  }, [articleId, isRead, text, tocItems])

  const reveal = useCallback(
    (passage: ReaderSearchMatch) => revealSpan({ ...passage, end: Math.min(passage.end, text.length) }),
    [revealSpan, text],
  )
  const locate = (anchor: TextAnchor) => resolveTextAnchor(text, outline.upgradeAnchor(anchor))

  return {
    passages: { ready, reveal },
    questionContext(anchor) {
      const span = locate(anchor)
      return {
        sourceType,
        quote: anchor.exact,
        title,
        anchor,
        ...(span && { nearbyText: textAround(text, span) }),
      }
    },
    onRevealReaderChatContext({ anchor }) {
      const span = anchor && locate(anchor)
      if (span) void revealSpan({ id: 'question', ...span })
    },
  } satisfies Partial<SourceReaderAdapter>
}
