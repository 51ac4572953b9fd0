import { type RefObject, startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'

/** More than fill the window. */
const FIRST_MESSAGES = 16
/** So few that a key which is pressed meanwhile hardly waits for them. */
const PORTION = 4

/**
 * The index of the first message that is drawn. A long thread opens with its last ones; the earlier ones follow a
 * few in each idle moment, since laying them all out at once would hold up the first keys. The place in the
 * scroller stays meanwhile.
 */
export function useFirstShown(
  threadId: string,
  count: number,
  scrollerRef: RefObject<HTMLElement | null>,
): number {
  const opening = { threadId, first: Math.max(0, count - FIRST_MESSAGES) }
  const [shown, setShown] = useState(opening)
  if (shown.threadId !== threadId) setShown(opening)

  useEffect(() => {
    if (shown.first === 0) return undefined
    const next = { ...shown, first: Math.max(0, shown.first - PORTION) }
    const idle = requestIdleCallback(() =>
      startTransition(() => setShown((current) => (current === shown ? next : current))),
    )
    return () => cancelIdleCallback(idle)
  }, [shown])

  const topmost = useRef<HTMLElement | null>(null)
  useLayoutEffect(() => {
    const scroller = scrollerRef.current
    const before = topmost.current
    const top = scroller?.querySelector<HTMLElement>('.annotation-discussion-bubble-row') ?? null
    topmost.current = top
    // The browser holds the place for what comes in above it, but not at the very top.
    if (scroller?.scrollTop === 0 && before && top) scroller.scrollTop = before.offsetTop - top.offsetTop
  }, [scrollerRef, shown])

  const isWhole = shown.first === 0
  useEffect(() => {
    const scroller = scrollerRef.current
    if (!scroller || isWhole) return undefined
    const drawAllForHome = ({ key }: KeyboardEvent) => {
      if (key === 'Home') setShown({ threadId, first: 0 })
    }
    scroller.addEventListener('keydown', drawAllForHome)
    return () => scroller.removeEventListener('keydown', drawAllForHome)
  }, [isWhole, scrollerRef, threadId])
  return Math.min(shown.first, opening.first)
}
