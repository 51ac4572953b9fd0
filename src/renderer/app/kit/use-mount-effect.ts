import { useEffect, useEffectEvent, type EffectCallback } from 'react'

/** Runs once after the view is first shown; the clean-up runs once when it goes away. */
export function useMountEffect(effect: EffectCallback): void {
  const run = useEffectEvent(effect)
  useEffect(() => run(), [])
}
