import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { recordRendererPerformanceTiming } from '#renderer/app/kit/timing.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { SourceReaderApp } from '#renderer/reader/app/use-source-reader-app.ts'
import type { SourceReaderProps } from '#renderer/reader/bookcase-props.ts'
import type { PdfReaderLayout } from '#renderer/sources/pdf/layout/use-pdfium-reader-layout.ts'
import { pageHoldsQuote } from '#renderer/sources/pdf/text/search-pattern.ts'
import type { PdfPageTexts } from '#renderer/sources/pdf/text/page-texts.ts'
import { isUnderWay } from '#renderer/sources/pdf/viewer/scroll-position.ts'
import {
  isPdfAnnotation,
  pdfiumAnnotationBoxes,
  pdfiumAnnotationNavigationState,
} from './annotation-boxes.ts'

/** Long enough for the view to have come to rest. */
const FOCUS_COMPLETION_DELAY_MS = 520

/** The highlights in view, the way from one to the next, and the answer to a request to show one. */
export function usePdfAnnotations(
  { annotationActions, content, readerControl }: SourceReaderProps,
  app: SourceReaderApp,
  { locatePage, position, racing, scrollTo }: PdfReaderLayout,
  texts: PdfPageTexts,
) {
  const { article, userProfile } = content
  const { focusAnnotationId, selectedAnnotationId } = readerControl
  const { annotations: all, annotationAgents: agents } = app.session
  const annotations = useMemo(() => all.filter(isPdfAnnotation), [all])
  const pageIndex = position?.pageIndex ?? 0
  const laidOut = position !== null

  const awaitedId = position && isUnderWay(position) ? selectedAnnotationId : null
  const boxes = useMemo(
    () => pdfiumAnnotationBoxes(annotations, locatePage, { userProfile, agents }, awaitedId),
    [agents, annotations, awaitedId, locatePage, userProfile],
  )
  // The boxes are new with every scrolled pixel; the list of their owners seldom is.
  const [shownIds, setShownIds] = useState('')
  const visibleIds = [...new Set(boxes.map((box) => box.annotationId))]
    // A card that came now would be gone before it had faded in, and dozens would be fading at once.
    .filter((id) => !racing || id === selectedAnnotationId || shownIds.includes(id))
    .join('\n')
  if (visibleIds !== shownIds) setShownIds(visibleIds)
  const visibleAnnotations = useMemo(() => {
    const ids = new Set(visibleIds.split('\n'))
    return annotations.filter(({ id }) => ids.has(id))
  }, [annotations, visibleIds])

  /** Gives the annotation's anchor, when it lies on a page of this file. */
  const scrollToAnnotation = useStableCallback((annotationId: string) => {
    const anchor = annotations.find(({ id }) => id === annotationId)?.anchor
    const reachable = anchor && locatePage(anchor.pageIndex) ? anchor : null
    if (reachable) scrollTo(reachable, 'smooth')
    app.openAnnotation(annotationId)
    return reachable
  })

  const resolveNavigation = useCallback(
    () => pdfiumAnnotationNavigationState(annotations, selectedAnnotationId, pageIndex),
    [annotations, pageIndex, selectedAnnotationId],
  )

  const answerFocus = useEffectEvent(annotationActions.onFocusedAnnotation)
  useEffect(() => {
    if (!focusAnnotationId || !laidOut) return undefined
    let cancelled = false
    let timer: ReturnType<typeof setTimeout> | undefined
    const request = { source: 'pdf', articleId: article.id, annotationId: focusAnnotationId }
    const record = (phase: string, data?: object) =>
      recordRendererPerformanceTiming('reader_focus', { ...request, phase, ...data })

    function complete(located: boolean) {
      if (cancelled) return
      const answer = () => {
        record('complete_timer', { located })
        answerFocus(located)
      }
      timer = setTimeout(answer, located ? FOCUS_COMPLETION_DELAY_MS : 0)
    }

    record('effect_start')
    const anchor = scrollToAnnotation(focusAnnotationId)
    record('navigation_requested', { navigated: anchor !== null })
    if (anchor) {
      texts.text(anchor.pageIndex).then(
        (text) => complete(pageHoldsQuote(text, anchor.exact)),
        () => complete(false),
      )
    } else complete(false)

    return () => {
      cancelled = true
      clearTimeout(timer)
      record('effect_cleanup')
    }
  }, [article.id, focusAnnotationId, laidOut, scrollToAnnotation, texts])

  return { boxes, resolveNavigation, scrollToAnnotation, visibleAnnotations }
}
