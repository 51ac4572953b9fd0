import { useState, useSyncExternalStore } from 'react'

export interface Observable<State> {
  getState: () => State
  subscribe: (listener: () => void) => () => void
}

interface Lifetime {
  onFirstListener?: () => void
  onLastListenerGone: () => void
}

/** A state that talks to the main process only for as long as someone listens. */
export function createObservable<State>(initial: State, lifetime: Lifetime) {
  const listeners = new Set<() => void>()
  let state = initial
  return {
    getState: () => state,
    setState: (next: State) => {
      state = next
      for (const listener of listeners) listener()
    },
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      if (listeners.size === 1) lifetime.onFirstListener?.()
      return () => {
        if (listeners.delete(listener) && listeners.size === 0) lifetime.onLastListenerGone()
      }
    },
  }
}

/** Follows one controller for each key. */
export function useController<State, Actions>(key: string, create: () => Observable<State> & Actions) {
  const [held, setHeld] = useState(() => ({ key, controller: create() }))
  if (held.key !== key) setHeld({ key, controller: create() })
  const { controller } = held
  return [useSyncExternalStore(controller.subscribe, controller.getState), controller] as const
}
