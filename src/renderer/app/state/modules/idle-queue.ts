import { recordStartupTiming } from '#renderer/app/kit/timing.ts'

const IDLE_TIMEOUT_MS = 3000
const FALLBACK_DELAY_MS = 800

/** Runs the callback in the next idle period; the result cancels it. */
export function scheduleIdlePreload(callback: () => void): () => void {
  if (typeof requestIdleCallback === 'function') {
    const handle = requestIdleCallback(callback, { timeout: IDLE_TIMEOUT_MS })
    return () => cancelIdleCallback(handle)
  }
  const timer = setTimeout(callback, FALLBACK_DELAY_MS)
  return () => clearTimeout(timer)
}

/** Runs the loads one after another, each in an idle period of its own. A failed one is tried again on first use. */
export async function scheduleIdlePreloadQueue(tasks: readonly (() => Promise<unknown>)[]) {
  const idle = () => new Promise<void>((resolve) => scheduleIdlePreload(resolve))
  for (const task of tasks) {
    await idle()
    await Promise.allSettled([task()])
  }
  await idle()
  recordStartupTiming('secondary_modules.preload_complete')
}
