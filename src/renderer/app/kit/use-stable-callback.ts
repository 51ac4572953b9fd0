import { useCallback, useInsertionEffect, useRef } from 'react'

/** A function that keeps its identity and calls the newest one given. For handlers and effects, not for rendering. */
export function useStableCallback<Args extends unknown[], Result>(
  callback: (...args: Args) => Result,
): (...args: Args) => Result {
  const newest = useRef(callback)
  // Before any layout effect, so that children already reach the new one.
  useInsertionEffect(() => {
    newest.current = callback
  })
  return useCallback((...args) => newest.current(...args), [])
}
