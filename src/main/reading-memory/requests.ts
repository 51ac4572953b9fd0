import { readingMemoryErrors } from '#shared/reading-memory-requests.ts'
import { errorMessage } from '#shared/runtime-guards.ts'
import type { ShellWindow } from '#shell/types.ts'

export type RequestOwner = Pick<ShellWindow, 'id' | 'closed' | 'on'>

export interface ReadingMemoryRequest<Snapshot> {
  /** What the first step found; the follow-up steps work from it. */
  snapshot: Snapshot
  /** Fires when the request is cancelled or replaced, or its window closes. */
  signal: AbortSignal
  /** Ends the follow-up that is still running and gives the signal for the next. */
  supersede: () => AbortSignal
}

interface Slot<Snapshot> {
  requestId: string
  end(): void
  request?: ReadingMemoryRequest<Snapshot>
}

export const sessionExpired = () => new Error(readingMemoryErrors.sessionExpired)
export const canceled = (message: string) => new DOMException(message, 'AbortError')

/** Only the failures that a window has words for cross as they are: any other could quote a note. */
export function safeError(error: unknown, passed: readonly string[], fallback: string): unknown {
  return passed.includes(errorMessage(error)) ? error : new Error(fallback)
}

/** Gives signals of which only the latest is live, and none beyond `lifetime`. */
export function superseding(lifetime: AbortSignal): () => AbortSignal {
  let latest: AbortController | undefined
  return () => {
    latest?.abort()
    latest = new AbortController()
    return AbortSignal.any([lifetime, latest.signal])
  }
}

/** At most one request a window. One whose first step was called off fails with `canceledMessage`. */
export function createReadingMemoryRequests<Snapshot>(canceledMessage: string) {
  const slots = new Map<number, Slot<Snapshot>>()

  /** With a `requestId`, a late cancel leaves a newer request alone. */
  function cancel(ownerId: number, requestId?: string): void {
    const slot = slots.get(ownerId)
    if (!slot || (requestId !== undefined && requestId !== slot.requestId)) return
    slots.delete(ownerId)
    slot.end()
  }

  async function start(
    owner: RequestOwner,
    requestId: string,
    firstStep: (signal: AbortSignal) => Promise<Snapshot>,
  ): Promise<Snapshot> {
    cancel(owner.id)
    if (owner.closed) throw sessionExpired()
    const lifetime = new AbortController()
    const { signal } = lifetime
    const release = owner.on('closed', () => cancel(owner.id))
    const slot: Slot<Snapshot> = {
      requestId,
      end() {
        release()
        lifetime.abort()
      },
    }
    slots.set(owner.id, slot)
    try {
      const snapshot = await firstStep(signal)
      signal.throwIfAborted()
      slot.request = { snapshot, signal, supersede: superseding(signal) }
      return snapshot
    } catch (error) {
      if (signal.aborted) throw canceled(canceledMessage)
      cancel(owner.id)
      throw error
    }
  }

  function find(ownerId: number, requestId: string): ReadingMemoryRequest<Snapshot> | undefined {
    const slot = slots.get(ownerId)
    return slot?.requestId === requestId ? slot.request : undefined
  }

  return {
    start,
    find,
    cancel,
    get(ownerId: number, requestId: string): ReadingMemoryRequest<Snapshot> {
      const request = find(ownerId, requestId)
      if (!request) throw sessionExpired()
      return request
    },
    cancelAll: (): void => {
      for (const ownerId of slots.keys()) cancel(ownerId)
    },
  }
}
