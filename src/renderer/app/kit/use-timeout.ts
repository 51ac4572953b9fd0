import { useEffect, useEffectEvent } from 'react'

/** Calls `act` once `cause` has stood for `ms`. Another cause starts the wait anew, and a falsy one ends it. */
export function useTimeout(cause: unknown, ms: number, act: () => void): void {
  const onElapsed = useEffectEvent(act)
  useEffect(() => {
    if (!cause) return undefined
    const timer = setTimeout(() => onElapsed(), ms)
    return () => clearTimeout(timer)
  }, [cause, ms])
}
