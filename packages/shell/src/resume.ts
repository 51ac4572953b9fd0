const TICK_MS = 10_000
const SLEEP_GAP_MS = 30_000

/**
 * Tells of the machine's waking, which shows as a gap in the wall clock, and follows it into another time zone. Gives the
 * way to stop.
 */
export function watchForResume(onResume: () => void): () => void {
  let lastTick = Date.now()
  const timer = setInterval(() => {
    const gap = Date.now() - lastTick
    lastTick += gap
    // Except on Windows, Node looks up the system's zone anew when this is deleted, be it there or not. Where the system
    // keeps no name of it, that takes 10 ms or more: once in each minute will do.
    if (process.env['TZ'] === undefined && lastTick % 60_000 < gap) delete process.env['TZ']
    if (gap > SLEEP_GAP_MS) onResume()
  }, TICK_MS).unref()
  return () => clearInterval(timer)
}
