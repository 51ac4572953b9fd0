import { useEffectEvent, useLayoutEffect } from 'react'
import { useReader } from '#renderer/reader/reader-context.ts'
import type { useSourceBilingualTranslation } from '#renderer/reader/translation/use-source-bilingual-translation.tsx'
import { describeArticleTranslationDom } from './describe.ts'
import { logReaderSelectionDebug } from './selection-debug.ts'

interface TranslationDebugInput {
  body: HTMLElement | null
  hasPendingChanges: () => boolean
  /** Whether a press on the text holds back new translations, and the event that started or ended this. */
  hold: { frozen: boolean; reason: string }
  session: ReturnType<typeof useSourceBilingualTranslation>
}

/** Logs when the translation is held back, and returns the function that logs what was written. */
export function useTranslationDebug({ body, hasPendingChanges, hold, session }: TranslationDebugInput) {
  const { articleId, surface } = useReader()
  const { frozen, reason } = hold
  const { shown, translation } = session

  const debugContext = () => ({
    translationVisible: session.visible,
    hasTranslation: translation !== null,
    translationStatus: translation?.status ?? null,
    translationSegmentCount: translation?.segments.length ?? 0,
    articleHtmlFrozen: frozen,
    pendingArticleHtml: frozen && hasPendingChanges(),
  })
  const log = (event: string, details: () => object) =>
    logReaderSelectionDebug(event, () => ({ articleId, ...debugContext(), ...details() }))

  const logHold = useEffectEvent(() => {
    if (!reason || !(frozen || hasPendingChanges())) return
    log(frozen ? 'article-html:freeze' : 'article-html:flush', () => ({
      reason,
      htmlChars: body?.innerHTML.length,
    }))
  })
  useLayoutEffect(() => logHold(), [frozen])

  const logWritten = () =>
    log('article-dom:rendered', () => ({
      contentHtmlChars: body?.innerHTML.length,
      renderedTranslationStatus: shown?.status ?? null,
      renderedTranslationSegmentCount: shown?.segments.length ?? 0,
      dom: describeArticleTranslationDom(surface.article.current),
    }))
  return { debugContext, logWritten }
}
