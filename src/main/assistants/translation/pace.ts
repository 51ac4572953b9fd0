import { setTimeout as sleep } from 'node:timers/promises'
import { recordField, stringField } from '#shared/runtime-guards.ts'

export interface Pace {
  /** Makes a request when the service will have it, as often as it takes. */
  ask<Answer>(request: () => Promise<Answer>, signal: AbortSignal): Promise<Answer>
  isPaused(): boolean
}

const TOO_MANY = new Set([429, 529])
/** Asks for a pause only if it says how long; else the service is down. */
const UNAVAILABLE = 503
const FIRST_PAUSE_MS = 500
const LONGEST_PAUSE_MS = 60_000
/** A service that wants more than this, or refuses so often, has run dry for today. */
const MAX_ASKED_PAUSE_MS = 5 * 60_000
const MAX_REFUSALS = 12
/** Some say it only in words: "Please retry in 35.4s". */
const SAID_SECONDS = /(?:retry|again) in ([\d.]+) ?s/i
const SPENT = /quota|balance|credit|余额|欠费/i

/** The pace of a run: when the service asks one request to wait, all of them do. */
export function createPace(
  wait: (ms: number, signal: AbortSignal) => Promise<unknown> = sleepUntilAborted,
): Pace {
  let refusals = 0
  let pause: Promise<unknown> | null = null
  let givenUp: unknown

  function slowDown(error: unknown, signal: AbortSignal) {
    const askedMs = askedPauseMs(error)
    if (++refusals > MAX_REFUSALS || askedMs > MAX_ASKED_PAUSE_MS) return void (givenUp = error)
    const ms = Math.max(askedMs, Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** (refusals - 1)))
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

function isHaste(error: unknown): boolean {
  const status = Number(recordField(recordField(error, 'refusal'), 'status'))
  if (askedPauseMs(error) > 0 && status === UNAVAILABLE) return true
  return (
    TOO_MANY.has(status) &&
    (askedPauseMs(error) > 0 || !SPENT.test(stringField(recordField(error, 'message'))))
  )
}

function askedPauseMs(error: unknown): number {
  const said = SAID_SECONDS.exec(stringField(recordField(error, 'message')))?.[1]
  return Number(recordField(recordField(error, 'refusal'), 'retryAfterMs') ?? 1000 * Number(said ?? 0)) || 0
}

const sleepUntilAborted = (ms: number, signal: AbortSignal) =>
  sleep(ms, undefined, { signal }).catch(() => {})
