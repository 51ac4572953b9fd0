import { setImmediate as nextTurn } from 'node:timers/promises'

const SHARE_MS = 5

/**
 * Gives what a long loop awaits after each small step: the next turn, once it has had its share of this one. With
 * a turn for every step, a busy event loop would make it many times slower.
 */
export function shareTurns(): () => Promise<void> {
  let since = performance.now()
  return async () => {
    if (performance.now() - since < SHARE_MS) return
    await nextTurn()
    since = performance.now()
  }
}
