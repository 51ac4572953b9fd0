import { useCallback, useEffect, useMemo, useState } from 'react'
import { recordRendererPerformanceTiming } from '#renderer/app/kit/timing.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import { useReader, useReaderState } from '#renderer/reader/reader-context.ts'
import type { PdfReaderLayout } from '#renderer/sources/pdf/layout/use-pdfium-reader-layout.ts'
import type { PdfPageTexts } from '#renderer/sources/pdf/text/page-texts.ts'
import { pageHoldsQuote } from '#renderer/sources/pdf/text/search-pattern.ts'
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
  { locatePage, position: scroll, racing, scrollTo }: PdfReaderLayout,
  texts: PdfPageTexts,
) {
  const { articleId, focused, openNote } = useReader()
  const { activeId, all, authors, focusId, user } = useReaderState((state) => ({
    activeId: state.activeId,
    all: state.annotations,
    authors: state.authors,
    focusId: state.focusId,
    user: state.user,
  }))
  const annotations = useMemo(() => all.filter(isPdfAnnotation), [all])
  const pageIndex = scroll?.pageIndex ?? 0
  const laidOut = scroll !== null

  const awaitedId = scroll && isUnderWay(scroll) ? activeId : null
  const boxes = useMemo(
    () => pdfiumAnnotationBoxes(annotations, locatePage, { userProfile: user, agents: authors }, awaitedId),
    [annotations, authors, awaitedId, locatePage, user],
  )
  // The boxes are new with every scrolled pixel; the list of their owners seldom is.
  const [shownIds, setShownIds] = useState('')
  const visibleIds = [...new Set(boxes.map((box) => box.annotationId))]
    // A card that came now would be gone before it had faded in, and dozens would be fading at once.
    .filter((id) => !racing || id === activeId || shownIds.includes(id))
    .join('\n')
  if (visibleIds !== shownIds) setShownIds(visibleIds)
  const inView = useMemo(() => {
    const ids = new Set(visibleIds.split('\n'))
    return annotations.filter(({ id }) => ids.has(id))
  }, [annotations, visibleIds])

  /** Gives the annotation's anchor, when it lies on a page of this file. */
  const show = useStableCallback((annotationId: string) => {
    const anchor = annotations.find(({ id }) => id === annotationId)?.anchor
    const reachable = anchor && locatePage(anchor.pageIndex) ? anchor : null
    if (reachable) scrollTo(reachable, 'smooth')
    openNote(annotationId)
    return reachable
  })

  const position = useCallback(
    (open: string | null) => pdfiumAnnotationNavigationState(annotations, open, pageIndex),
    [annotations, pageIndex],
  )

  useEffect(() => {
    if (!focusId || !laidOut) return undefined
    let cancelled = false
    let timer: ReturnType<typeof setTimeout> | undefined
    const request = { source: 'pdf', articleId, annotationId: focusId }
    const record = (phase: string, data?: object) =>
      recordRendererPerformanceTiming('reader_focus', { ...request, phase, ...data })

    function complete(located: boolean) {
      if (cancelled) return
      const answer = () => {
        record('complete_timer', { located })
        focused(located)
      }
      timer = setTimeout(answer, located ? FOCUS_COMPLETION_DELAY_MS : 0)
    }

    record('effect_start')
    const anchor = show(focusId)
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
  }, [articleId, focused, focusId, laidOut, show, texts])

  return { boxes, inView, position, show }
}
