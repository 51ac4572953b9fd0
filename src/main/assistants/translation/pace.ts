import { setTimeout as sleep } from 'node:timers/promises'
import { readModelFailure } from '#shared/model-failure.ts'
import { errorMessage } from '#shared/runtime-guards.ts'

export interface Pace {
  /** Makes a request when the service will have it, as often as it takes. */
  ask<Answer>(request: () => Promise<Answer>, signal: AbortSignal): Promise<Answer>
  isPaused(): boolean
}

const FIRST_PAUSE_MS = 500
const LONGEST_PAUSE_MS = 60_000
/** A service that refuses so often has run dry for today. */
const MAX_REFUSALS = 12
/** Some say it only in words: "Please retry in 35.4s". */
const SAID_SECONDS = /(?:retry|again) in ([\d.]+) ?s/i

/** The pace of a run: when the service asks one request to wait, all of them do. */
export function createPace(
  wait: (ms: number, signal: AbortSignal) => Promise<unknown> = sleepUntilAborted,
): Pace {
  let refusals = 0
  let pause: Promise<unknown> | null = null
  let givenUp: unknown

  function slowDown(error: unknown, signal: AbortSignal) {
    if (++refusals > MAX_REFUSALS) return void (givenUp = error)
    const ms = Math.max(askedPauseMs(error), Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** (refusals - 1)))
    const begun = wait(ms, signal).finally(() => {
      if (pause === begun) pause = null
    })
    pause = begun
  }

  return {
    isPaused: () => pause !== null,
    async ask(request, signal) {
      for (;;) {
        while (pause) await pause
        signal.throwIfAborted()
        if (givenUp) throw givenUp
        const known = refusals
        try {
          const answer = await request()
          refusals = 0
          return answer
        } catch (error) {
          if (signal.aborted || !isHaste(error)) throw error
          // Those that were under way together are refused together, and slow the run down once.
          if (!pause && known === refusals) slowDown(error, signal)
        }
      }
    },
  }
}

const failureOf = (error: unknown) => readModelFailure(errorMessage(error))

function isHaste(error: unknown): boolean {
  const failure = failureOf(error)
  // One that is down says neither how long nor that others are too many.
  const isBusy = askedPauseMs(error) > 0 || /overload|busy/i.test(failure?.said ?? '')
  return failure?.kind === 'rate_limited' || (failure?.kind === 'overloaded' && isBusy)
}

function askedPauseMs(error: unknown): number {
  return 1000 * Number(SAID_SECONDS.exec(failureOf(error)?.said ?? '')?.[1] ?? 0)
}

const sleepUntilAborted = (ms: number, signal: AbortSignal) =>
  sleep(ms, undefined, { signal }).catch(() => {})
