import type { ReaderPageTurnDirection } from '#renderer/common/reader-page-turn-keys.ts'
import { clamp } from '#shared/clamp.ts'

export type PageTurn = ReaderPageTurnDirection | 'next' | 'previous'

const WHEEL_THRESHOLD = 30
const WHEEL_PAUSE_MS = 140
const WHEEL_REPEAT_MS = 240
/** Longer between two events than a page that keeps up ever lets pass. */
const LATE_FRAME_MS = 30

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

/** Tells when a swipe begins while the last one still rolls on, as trackpads let them. */
function createNextSwipeDetector() {
  let previous = 0
  let dwindling = { from: 0, steps: 0 }
  /** The least size since the last swipe was seen to roll on. */
  let ebb = Infinity
  let swelling = 0

  return (size: number, pause: number): boolean => {
    // Only rolling on is this even for so long: neither fingers on the pad nor a wheel are.
    const isEven = pause < LATE_FRAME_MS && size <= previous && size >= 0.8 * previous - 2
    dwindling = isEven ? { ...dwindling, steps: dwindling.steps + 1 } : { from: size, steps: 0 }
    previous = size
    const rollsOn = dwindling.steps >= 10 && dwindling.from >= Math.max(WHEEL_THRESHOLD, 1.5 * size)
    if (pause > WHEEL_PAUSE_MS) ebb = Infinity
    else if (size > 0 && (rollsOn || ebb < Infinity)) ebb = Math.min(ebb, size)
    // A busy page gets the events of several frames as a single large one.
    swelling = pause < LATE_FRAME_MS && size > 1.5 * ebb + 6 ? swelling + 1 : 0
    if (swelling < 3) return false
    ebb = Infinity
    return true
  }
}

/** One page for a swipe, with all the dwindling events that follow it; a wheel that keeps turning goes on. */
export function createWheelPager() {
  let travelled = 0
  let previous = { at: -Infinity, size: 0 }
  let turnedAt: number | null = null
  const isNextSwipe = createNextSwipeDetector()

  return ({
    deltaX,
    deltaY,
    timeStamp,
  }: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'timeStamp'>): PageTurn | null => {
    const sideways = Math.abs(deltaX) > Math.abs(deltaY)
    const delta = sideways ? deltaX : deltaY
    const size = Math.abs(delta)
    const pause = timeStamp - previous.at
    const isNewGesture = isNextSwipe(size, pause) || pause > WHEEL_PAUSE_MS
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
