const TICK_MS = 10_000
const SLEEP_GAP_MS = 30_000

/** Tells of the machine's waking, which shows as a gap in the wall clock. Gives the way to stop. */
export function watchForResume(onResume: () => void): () => void {
  let lastTick = Date.now()
  const timer = setInterval(() => {
    const gap = Date.now() - lastTick
    lastTick += gap
    if (gap > SLEEP_GAP_MS) onResume()
  }, TICK_MS).unref()
  return () => clearInterval(timer)
}
