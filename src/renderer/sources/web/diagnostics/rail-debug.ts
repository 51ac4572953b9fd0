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

function describeRail(
  { canvas, viewport }: ReaderElements,
  rail: HTMLElement,
  { boxes, ...ids }: RailDiagnosticsInput,
) {
  const { clientHeight, scrollHeight, scrollTop } = viewport
  const canvasRect = canvas.getBoundingClientRect()
  const top = Math.max(0, scrollTop - canvas.offsetTop)
  const bands = new Map(
    Map.groupBy(boxes, (box) => box.annotationId)
      .entries()
      .map(([id, own]) => [
        id,
        {
          top: Math.min(...own.map((box) => box.top)),
          bottom: Math.max(...own.map((box) => box.top + box.height)),
        },
      ]),
  )
  const meetsViewport = (band: { top: number; bottom: number }, margin = 0) =>
    band.bottom >= top - margin && band.top <= top + clientHeight + margin

  const notes = [...rail.querySelectorAll<HTMLElement>('.reader-note[data-annotation-id]')].map((card) => {
    const { annotationId: id = '', railSide = null, stackCount = null, stackIndex = null } = card.dataset
    const [rect, style, band] = [card.getBoundingClientRect(), getComputedStyle(card), bands.get(id)]
    return {
      id,
      classes: card.className,
      actualTop: Math.round(rect.top - canvasRect.top),
      actualBottom: Math.round(rect.bottom - canvasRect.top),
      actualViewportTop: Math.round(rect.top - viewport.getBoundingClientRect().top),
      anchorTop: band ? Math.round(band.top) : null,
      anchorBottom: band ? Math.round(band.bottom) : null,
      anchorVisible: band ? meetsViewport(band) : null,
      anchorNearViewport: band ? meetsViewport(band, NEAR_PX) : null,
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
    viewport: { top, height: clientHeight, bottom: top + clientHeight },
    visibleAnchorCount: [...bands.values()].filter((band) => meetsViewport(band)).length,
    notes: notes.toSorted((a, b) => a.actualTop - b.actualTop).slice(0, MAX_NOTES),
  }
}
