import { useCallback, useEffect } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { scrollReaderSurfaceToRect } from '#core/page/selection.ts'
import {
  isTranslationAnchor,
  rangeForTranslationTextAnchor,
  textForTranslationAnchor,
} from '#core/page/translation-anchors.ts'
import type { SourceReaderApp } from '#renderer/reader/app/use-source-reader-app.ts'
import type { ReaderSearchMatch, SourceReaderAdapter } from '#renderer/reader/contract.ts'
import {
  saveAssistantArticleText,
  sectionsFromHeadings,
  textAround,
} from '#renderer/reader/passages/article-text.ts'
import { resolveTextAnchor, type TextAnchor } from '#shared/text-anchor.ts'
import { readerElements, TOOLBAR_CLEARANCE } from './article-geometry.ts'
import type { ArticleOutline } from './use-article-outline.ts'

interface WebPassagesInput {
  outline: ArticleOutline
  /** The whole article is laid out. */
  ready: boolean
  revealSpan: (span: ReaderSearchMatch, longestGlide?: number) => readonly HighlightBox[]
}

/** A longer glide would outlast the flash at its end. */
const LONGEST_GLIDE_PX = 1500

/** What the agents need of an article: its text, the surroundings of a quote, and the way to a passage. */
export function useWebPassages(
  { session, surface }: SourceReaderApp,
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
    (passage: ReaderSearchMatch) => revealSpan(passage, LONGEST_GLIDE_PX),
    [revealSpan],
  )

  /** The text that an anchor counts in, which may be a block's translation, and its place there. */
  function locate(anchor: TextAnchor) {
    const article = surface.articleRef.current
    if (!isTranslationAnchor(anchor))
      return { text, span: resolveTextAnchor(text, outline.upgradeAnchor(anchor)) }
    const translated = article ? textForTranslationAnchor(article, anchor) : ''
    return { text: translated, span: resolveTextAnchor(translated, anchor) }
  }

  return {
    passages: { ready, reveal },
    questionContext(anchor) {
      const { span, text: around } = locate(anchor)
      return {
        sourceType,
        quote: anchor.exact,
        title,
        anchor,
        ...(span && { nearbyText: textAround(around, span) }),
      }
    },
    onRevealReaderChatContext({ anchor }) {
      const elements = readerElements(surface)
      if (!anchor || !elements) return
      if (isTranslationAnchor(anchor)) {
        const rect = rangeForTranslationTextAnchor(elements.article, anchor)?.getClientRects()[0]
        return rect && scrollReaderSurfaceToRect(elements.viewport, rect, TOOLBAR_CLEARANCE)
      }
      const { span } = locate(anchor)
      if (span) revealSpan({ id: 'question', ...span })
    },
  } satisfies Partial<SourceReaderAdapter>
}
