import { useRef, type MouseEvent as ReactMouseEvent } from 'react'
import { annotationIdsAtHighlightPoint, type HighlightBox } from '#core/page/highlight-boxes.ts'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'
import type { SourceReaderApp } from '#renderer/reader/app/use-source-reader-app.ts'
import { highlightChoiceAt } from '#renderer/reader/selection/highlight-choice.ts'
import { isContinuousTextSelectionMouseEvent } from '#renderer/reader/selection/selection-adjustment.ts'
import { debugPdfLayout } from '#renderer/sources/pdf/layout/layout-debug.ts'

const HIT_TOLERANCE = 1

/** Opens what a click on a page or on a drawn highlight means. Returns the handler for the latter. */
export function usePdfiumHighlightHitTesting(
  app: SourceReaderApp,
  viewport: HTMLElement | null,
  boxes: readonly HighlightBox[],
) {
  const { composer, selectionAction, setHighlightChoice } = app.workspace.selection
  const popupOpen = Boolean(composer ?? selectionAction)
  // The press closes a popup before its click arrives, and that click must not open what lies underneath.
  const pressClosedPopup = useRef(false)
  useEventListener(window, 'pointerdown', () => (pressClosedPopup.current = popupOpen), { capture: true })

  function openAt(click: MouseEvent, source: string, preferredIds: readonly string[] = []) {
    const canvasRect = app.surface.canvasRef.current?.getBoundingClientRect()
    if (!canvasRect || popupOpen || (click.detail > 0 && pressClosedPopup.current)) {
      return debugPdfLayout('highlight-hit-test-skipped', { source })
    }
    const point = { x: click.clientX - canvasRect.left, y: click.clientY - canvasRect.top }
    const annotationIds =
      preferredIds.length > 0 ? preferredIds : annotationIdsAtHighlightPoint(boxes, point, HIT_TOLERANCE)
    debugPdfLayout('highlight-hit-test', { annotationIds, point, source, totalBoxes: boxes.length })
    const [first, second] = annotationIds
    if (second) setHighlightChoice(highlightChoiceAt(canvasRect, click, annotationIds))
    else if (first) app.openAnnotation(first)
  }

  useEventListener(viewport, 'click', (click) => {
    if (click.button !== 0 || click.defaultPrevented || isContinuousTextSelectionMouseEvent(click)) return
    if (!(click.target instanceof HTMLButtonElement)) openAt(click, 'pdf-content')
  })

  return (_annotationId: string, event: ReactMouseEvent, annotationIds: string[]) =>
    openAt(event.nativeEvent, 'highlight-button', annotationIds)
}
