import { startTransition, useEffect, useState } from 'react'

/** More than fill the window. */
const FIRST_MESSAGES = 16
/** So few that a key which is pressed meanwhile hardly waits for them. */
const PORTION = 4

/**
 * The index of the first message that is drawn. A long thread opens with its last ones; the earlier ones follow a
 * few in each idle moment, since laying them all out at once would hold up the first keys.
 */
export function useFirstShown(threadId: string, count: number): number {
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
  return Math.min(shown.first, opening.first)
}
