export interface Turns {
  atOnce: number
  /** Tells, with time, that an item has had its turn; false once the item is done. */
  outlasts: (done: AbortSignal) => Promise<boolean>
}

/**
 * Works on all items, a few at a time. One that takes too long gives its turn to the next and goes on beside it, but
 * no more than `atOnce` do so together: a slow model of one's own would only get slower.
 */
export async function workInTurns<Item>(
  items: Iterable<Item>,
  work: (item: Item) => Promise<void>,
  { atOnce, outlasts }: Turns,
): Promise<void> {
  const waiting = Iterator.from(items)
  const late = new Set<Promise<void>>()

  async function takeTurn(item: Item): Promise<void> {
    const done = new AbortController()
    const working = work(item).finally(() => done.abort())
    // It is awaited at the end; until then a failure must not count as unheard.
    working.catch(() => {})
    while (await outlasts(done.signal)) {
      if (late.size >= atOnce) continue
      late.add(working)
      const settle = () => late.delete(working)
      working.then(settle, () => {})
      return
    }
    await working
  }

  async function takeTurns(): Promise<void> {
    for (const item of waiting) await takeTurn(item)
  }

  await Promise.all(Array.from({ length: atOnce }, takeTurns))
  await Promise.all(late)
}
