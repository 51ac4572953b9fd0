import { useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { prefersReducedMotion } from '#renderer/app/kit/reduced-motion.ts'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import { useTimeout } from '#renderer/app/kit/use-timeout.ts'
import { clampNumber } from '#shared/clamp.ts'
import type { PageColumn } from './page-column.ts'
import {
  arrived,
  inColumn,
  isUnderWay,
  scrolledTo,
  sentTo,
  startPosition,
  type ScrollPosition,
  type ScrollTarget,
} from './scroll-position.ts'

/** A longer way is jumped, and only its end is seen gliding by. */
const MAX_GLIDE_VIEWPORTS = 2
/** Pages that move further than this in one frame race by unread, until they have been slower for a moment. */
const RACE = { pixels: 160, calmMs: 120 }

/** Where the viewport stands in the column, and the way to send it elsewhere. Null until there is a column. */
export function usePdfScroll(
  viewport: HTMLElement | null,
  column: PageColumn | null,
  initialPlace: ScrollTarget,
) {
  const [known, setPosition] = useState<ScrollPosition | null>(null)
  // Worked out before the viewport has moved, so that a zoom never shows, or draws, other pages in between.
  const position = column && (known ? inColumn(known, column) : startPosition(column, initialPlace))
  if (position && position !== known) setPosition(position)

  const moveViewport = useStableCallback(() => {
    if (position) viewport?.scrollTo({ top: position.top, left: position.left, behavior: 'instant' })
  })
  useLayoutEffect(() => moveViewport(), [column, moveViewport])

  const [lastLeap, setLastLeap] = useState<number | null>(null)
  useTimeout(lastLeap, RACE.calmMs, () => setLastLeap(null))

  function follow({ timeStamp }: Event) {
    if (!viewport) return
    const offsets = { top: viewport.scrollTop, left: viewport.scrollLeft }
    // Highlights and cards lie outside the viewport and must move in the same frame as its pages.
    flushSync(() => {
      if (position && Math.abs(offsets.top - position.top) > RACE.pixels) setLastLeap(timeStamp)
      setPosition((last) => last && scrolledTo(last, offsets))
    })
  }
  useEventListener(viewport, 'scroll', follow, { passive: true })

  function dropGoal() {
    if (position && isUnderWay(position)) setPosition(scrolledTo({ ...position, goal: null }, position))
  }
  useEventListener(viewport, 'wheel', dropGoal, { passive: true })

  const scrollTo = useStableCallback((target: ScrollTarget, behavior: 'smooth' | 'instant') => {
    const sent = position && sentTo(position, target)
    if (!sent?.goal || !viewport) return
    const { top, left } = sent.goal
    const glides = behavior === 'smooth' && !prefersReducedMotion()
    const reach = MAX_GLIDE_VIEWPORTS * sent.column.viewport.height
    const from = glides
      ? { ...sent, top: clampNumber(sent.top, top - reach, top + reach, top) }
      : arrived(sent)
    setPosition(from)
    if (from.top !== sent.top || !glides)
      viewport.scrollTo({ top: from.top, left: from.left, behavior: 'instant' })
    if (glides) viewport.scrollTo({ top, left, behavior: 'smooth' })
  })

  return { position, racing: lastLeap !== null, scrollTo }
}
