import type { ReaderPageTurnDirection } from '#renderer/common/reader-page-turn-keys.ts'
import { clamp } from '#shared/clamp.ts'

export type PageTurn = ReaderPageTurnDirection | 'next' | 'previous'

const WHEEL_THRESHOLD = 30
const WHEEL_PAUSE_MS = 140
const WHEEL_REPEAT_MS = 240

export function ebookClickPagingDirectionAtClientX(
  clientX: number,
  { left, width }: Pick<DOMRect, 'left' | 'width'>,
): ReaderPageTurnDirection | null {
  const x = clientX - left
  if (!(width > 0) || x < 0 || x > width) return null
  const zone = clamp(0.12 * width, 48, 120)
  return x <= zone ? 'left' : x >= width - zone ? 'right' : null
}

/** The keys that page through a document follow the order of reading, whichever way that runs. */
export function pageTurnOfPagingKey({
  key,
  shiftKey,
}: Pick<KeyboardEvent, 'key' | 'shiftKey'>): PageTurn | null {
  if (key === 'PageUp' || (key === ' ' && shiftKey)) return 'previous'
  return key === 'PageDown' || key === ' ' ? 'next' : null
}

/** One page for a swipe, with all the dwindling events that follow it; a wheel that keeps turning goes on. */
export function createWheelPager() {
  let travelled = 0
  let previous = { at: -Infinity, size: 0 }
  let turnedAt: number | null = null

  return ({
    deltaX,
    deltaY,
    timeStamp,
  }: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'timeStamp'>): PageTurn | null => {
    const sideways = Math.abs(deltaX) > Math.abs(deltaY)
    const delta = sideways ? deltaX : deltaY
    const size = Math.abs(delta)
    const isNewGesture = timeStamp - previous.at > WHEEL_PAUSE_MS
    const isSteadyWheel =
      turnedAt !== null &&
      timeStamp - turnedAt > WHEEL_REPEAT_MS &&
      size === previous.size &&
      size >= 2 * WHEEL_THRESHOLD
    previous = { at: timeStamp, size }
    if (isNewGesture || isSteadyWheel) [travelled, turnedAt] = [0, null]

    travelled += delta
    if (turnedAt !== null || Math.abs(travelled) < WHEEL_THRESHOLD) return null
    turnedAt = timeStamp
    if (sideways) return travelled > 0 ? 'right' : 'left'
    return travelled > 0 ? 'next' : 'previous'
  }
}
