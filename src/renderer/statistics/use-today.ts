import { useSyncExternalStore } from 'react'
import { localDateKey } from '#shared/reading-activity.ts'

/** A timer until midnight would be late by as long as the machine has slept. */
const LOOK_MS = 20_000

const today = () => localDateKey(new Date())

/** The local date, also on a screen that is left open over midnight. */
export const useToday = () => useSyncExternalStore(followClock, today)

function followClock(onChange: () => void) {
  const timer = setInterval(onChange, LOOK_MS)
  document.addEventListener('visibilitychange', onChange)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', onChange)
  }
}
