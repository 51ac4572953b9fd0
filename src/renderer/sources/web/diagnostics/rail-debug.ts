import { useEffect, useEffectEvent, useRef } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { createFrameTask } from '#renderer/app/kit/frame-task.ts'
import { recordRendererPerformanceTiming } from '#renderer/app/kit/timing.ts'
import { readLocalFlag } from '#renderer/app/kit/window-storage.ts'
import { useReader, useReaderState } from '#renderer/reader/reader-context.ts'
import { readerElements, type ReaderElements } from '#renderer/sources/web/article-geometry.ts'
import { describeRect } from './describe.ts'

interface RailDiagnosticsInput {
  articleId: string
  boxes: readonly HighlightBox[]
  selectedAnnotationId: string | null
}

const MIN_INTERVAL_MS = 80
const MAX_NOTES = 12
const NEAR_PX = 96

const isOn = () =>
  Reflect.get(window, 'varelithWebAnnotationRailDebug') === true ||
  readLocalFlag('varelith:web-annotation-rail-debug')

/**
 * Logs the positions of cards and their highlights if a debugging flag is set. The flag is read again whenever another
 * note is selected.
 */
export function useWebAnnotationRailDiagnostics(boxes: readonly HighlightBox[]): void {
  const { articleId, surface } = useReader()
  const selectedAnnotationId = useReaderState((state) => state.activeId)
  const request = useRef<() => void>(null)
  const record = useEffectEvent((elements: ReaderElements, rail: HTMLElement) =>
    recordRendererPerformanceTiming(
      'reader_annotation_rail_layout',
      describeRail(elements, rail, { articleId, boxes, selectedAnnotationId }),
    ),
  )

  useEffect(() => {
    const elements = isOn() ? readerElements(surface) : null
    const rail = surface.rail.current
    if (!elements || !rail) return undefined
    let recordedAt = -Infinity
    const frame = createFrameTask(() => {
      if (performance.now() - recordedAt < MIN_INTERVAL_MS) return
      recordedAt = performance.now()
      record(elements, rail)
    })
    const life = new AbortController()
    const sizes = new ResizeObserver(frame.request)
    for (const element of [elements.viewport, elements.canvas, rail]) sizes.observe(element)
    elements.viewport.addEventListener('scroll', frame.request, { passive: true, signal: life.signal })
    window.addEventListener('resize', frame.request, { signal: life.signal })
    request.current = frame.request
    return () => {
      request.current = null
      life.abort()
      sizes.disconnect()
      frame.cancel()
    }
  }, [selectedAnnotationId, surface])

  useEffect(() => request.current?.(), [boxes])
}

/** The vertical extent of a highlight on the canvas. */
interface Band {
  top: number
  bottom: number
}

function describeRail(
  { canvas, viewport }: ReaderElements,
  rail: HTMLElement,
  { boxes, ...ids }: RailDiagnosticsInput,
) {
  const { clientHeight, scrollHeight, scrollTop } = viewport
  const canvasRect = canvas.getBoundingClientRect()
  const visibleTop = Math.max(0, scrollTop - canvas.offsetTop)
  const visibleBottom = visibleTop + clientHeight
  const isVisible = ({ top, bottom }: Band, margin = 0) =>
    bottom >= visibleTop - margin && top <= visibleBottom + margin

  const bands = bandsByAnnotation(boxes)
  const notes = [...rail.querySelectorAll<HTMLElement>('.reader-note[data-annotation-id]')].map((card) => {
    const { annotationId: id = '', railSide = null, stackCount = null, stackIndex = null } = card.dataset
    const rect = card.getBoundingClientRect()
    const style = getComputedStyle(card)
    const band = bands.get(id)
    return {
      id,
      classes: card.className,
      actualTop: Math.round(rect.top - canvasRect.top),
      actualBottom: Math.round(rect.bottom - canvasRect.top),
      actualViewportTop: Math.round(rect.top - viewport.getBoundingClientRect().top),
      anchorTop: band ? Math.round(band.top) : null,
      anchorBottom: band ? Math.round(band.bottom) : null,
      anchorVisible: band ? isVisible(band) : null,
      anchorNearViewport: band ? isVisible(band, NEAR_PX) : null,
      inlineTop: Math.round(parseFloat(card.style.top || style.top)),
      railSide,
      stackCount,
      stackIndex,
      transform: style.transform,
    }
  })
  return {
    ...ids,
    canvasOffsetTop: canvas.offsetTop,
    canvasRect: describeRect(canvasRect),
    railRect: describeRect(rail.getBoundingClientRect()),
    noteCount: notes.length,
    scroll: { clientHeight, scrollHeight, scrollTop },
    viewport: { top: visibleTop, height: clientHeight, bottom: visibleBottom },
    visibleAnchorCount: [...bands.values()].filter((band) => isVisible(band)).length,
    notes: notes.toSorted((a, b) => a.actualTop - b.actualTop).slice(0, MAX_NOTES),
  }
}

function bandsByAnnotation(boxes: readonly HighlightBox[]): Map<string, Band> {
  const bands = new Map<string, Band>()
  for (const [id, lines] of Map.groupBy(boxes, (box) => box.annotationId)) {
    const top = Math.min(...lines.map((line) => line.top))
    const bottom = Math.max(...lines.map((line) => line.top + line.height))
    bands.set(id, { top, bottom })
  }
  return bands
}
