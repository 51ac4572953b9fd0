import type { Locator } from 'playwright-core'

/** Records what live regions inside `place` announce. The result returns the announcements so far. */
export async function recordAnnouncements(place: Locator): Promise<() => Promise<string[]>> {
  const spoken = await place.evaluateHandle((root) => {
    const pieces: string[] = []
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes) {
        const region = target instanceof Element && target.closest('[aria-live], [role=log], [role=status]')
        if (region && region.ariaLive !== 'off')
          pieces.push(...Array.from(addedNodes, ({ textContent }) => textContent ?? ''))
      }
    }).observe(root, { childList: true, subtree: true })
    return pieces
  })
  return () => spoken.jsonValue()
}
