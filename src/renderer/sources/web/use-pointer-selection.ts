import { useEffect, useMemo, useRef } from 'react'
import { isRangeInsideArticle } from '#core/page/selection.ts'
import { offsetFromArticleStart } from '#core/page/text-offsets.ts'
import { createFrameTask } from '#renderer/app/kit/frame-task.ts'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { SourceReaderSurface } from '#renderer/reader/app/use-source-reader-surface.ts'
import { isContinuousTextSelectionMouseEvent } from '#renderer/reader/selection/selection-adjustment.ts'
import type { TextSpan } from '#shared/text-anchor.ts'
import { textOffsetAtPoint, type ClientPoint } from './article-geometry.ts'
import { chooseSelectedSpan, spanBetween } from './selection-spans.ts'

export interface PointerSelectionTarget {
  preview: (span: TextSpan | null) => void
  /** False when the span is refused. */
  select: (span: TextSpan) => boolean
  clear: () => void
}

/** A press on the text that is still held. */
interface Gesture {
  offset: number
  pressed: ClientPoint
  pointer: ClientPoint
  /** What the pointer had marked when it was last over the text. */
  span: TextSpan | null
}

const MIN_DRAG_PX = 4
const GESTURE_CLASS = 'is-web-selection-gesture'

/**
 * Selecting with the pointer. The browser's selection is not trusted alone: it does not start on a highlight
 * or a link, and it jumps when the pointer passes over what lies on the text.
 */
export function usePointerSelection({ articleRef }: SourceReaderSurface, target: PointerSelectionTarget) {
  const gesture = useRef<Gesture>(null)
  const selectedByLastPress = useRef(false)

  function follow(held: Gesture, article: HTMLElement): TextSpan | null {
    const { pressed, pointer } = held
    if (Math.hypot(pointer.clientX - pressed.clientX, pointer.clientY - pressed.clientY) < MIN_DRAG_PX)
      return null
    const offset = textOffsetAtPoint(article, pointer)
    if (offset !== null) held.span = spanBetween(held.offset, offset)
    return held.span
  }

  const drawPreview = useStableCallback(() => {
    const article = articleRef.current
    if (!article || !gesture.current) return
    const span = follow(gesture.current, article)
    if (span) article.classList.add(GESTURE_CLASS)
    target.preview(span)
  })
  const previewFrame = useMemo(() => createFrameTask(drawPreview), [drawPreview])
  useEffect(() => previewFrame.cancel, [previewFrame])

  function endGesture() {
    if (!gesture.current) return
    gesture.current = null
    articleRef.current?.classList.remove(GESTURE_CLASS)
    target.preview(null)
  }

  function press(event: MouseEvent) {
    endGesture()
    selectedByLastPress.current = false
    const article = articleRef.current
    const pressed = event.target
    if (!article || event.button !== 0 || !(pressed instanceof Element)) return
    const onHighlight = pressed.closest('.reader-highlight')
    if (!onHighlight && (!article.contains(pressed) || isOnHorizontalScrollBar(event, pressed))) return

    if (isContinuousTextSelectionMouseEvent(event) && !pressed.closest('a[href], button, summary')) {
      event.preventDefault()
      window.getSelection()?.removeAllRanges()
      return
    }
    if (onHighlight) window.getSelection()?.removeAllRanges()
    const offset = textOffsetAtPoint(article, event)
    if (offset !== null) gesture.current = { offset, pressed: event, pointer: event, span: null }
  }

  function move(event: MouseEvent) {
    if (!gesture.current) return
    if (event.buttons !== 1) return endGesture()
    gesture.current.pointer = event
    previewFrame.request()
  }

  function release(point: ClientPoint & { button: number }) {
    const [article, held] = [articleRef.current, gesture.current]
    if (!article || point.button !== 0) return
    const dragged = held && follow({ ...held, pointer: point }, article)
    endGesture()
    const span = chooseSelectedSpan(nativeSpan(article), dragged)
    if (!span) return target.clear()
    selectedByLastPress.current = target.select(span)
    if (selectedByLastPress.current) window.getSelection()?.removeAllRanges()
  }

  useEventListener(window, 'mousedown', press, { capture: true })
  useEventListener(window, 'mousemove', move, { capture: true })
  useEventListener(window, 'scroll', () => gesture.current && previewFrame.request(), { capture: true })
  useEventListener(window, 'pointercancel', endGesture, { capture: true })
  // A release over the toolbar or outside the window does not reach the reader's surface.
  useEventListener(window, 'mouseup', (event) => gesture.current && release(event))

  return {
    release,
    /** Whether a click is only the end of a drag, and so means neither the link nor the highlight under it. */
    endsSelection: (click: { detail: number }) => click.detail > 0 && selectedByLastPress.current,
  }
}

function isOnHorizontalScrollBar(
  { offsetY }: MouseEvent,
  { clientHeight, clientWidth, scrollWidth }: Element,
): boolean {
  return scrollWidth > clientWidth && offsetY >= clientHeight
}

function nativeSpan(article: HTMLElement): TextSpan | null {
  const selection = window.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  if (!range || range.collapsed || !isRangeInsideArticle(range, article)) return null
  return spanBetween(
    offsetFromArticleStart(article, range.startContainer, range.startOffset),
    offsetFromArticleStart(article, range.endContainer, range.endOffset),
  )
}
