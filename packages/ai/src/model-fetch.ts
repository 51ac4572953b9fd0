import { setTimeout as sleep } from 'node:timers/promises'
import { parseJson } from '#shared/json.ts'
import type { ModelFailure } from '#shared/model-failure.ts'
import { isRecord, recordField } from '#shared/runtime-guards.ts'
import { networkFailure, readWebPage, RefusedRedirect, serviceFailure } from './service-failure.ts'

const STALL_LIMIT_MS = 120_000
/** Two must fit into the layer's own time limit. */
const MAX_PAUSE_MS = 45_000
/** A longer one is the end of an allowance. */
const LONGEST_HASTE_MS = 5 * 60_000
const MAX_PREAMBLE_CHARS = 65_536

/** Until when each service asked to be left alone. */
const pauses = new Map<string, number>()

/** The `fetch` of one model request, and what it saw go wrong. The wires' SDKs each hide or reword that. */
export interface ModelTransport {
  fetch: typeof fetch
  failure?: ModelFailure
}

/** Question and key go to the given address and no other. */
export async function fetchInPlace(...[input, init]: Parameters<typeof fetch>): Promise<Response> {
  const response = await fetch(input, { ...init, redirect: 'manual' })
  const location = response.headers.get('location')
  if (response.status < 300 || response.status > 399 || !location) return response
  await response.body?.cancel()
  throw new RefusedRedirect(URL.parse(location, response.url)?.host)
}

/**
 * Gives up after two minutes without a byte: the layer's own limit covers only the wait for the headers. A service
 * that names the time of a second try gets one then, and no other request before. Where it does so in words, only
 * conversations have the patience: whoever asks a single question reads them in the failure.
 */
export function createModelTransport(service: string, { isConversation = false } = {}): ModelTransport {
  const transport: ModelTransport = { fetch: modelFetch }

  async function modelFetch(...[input, init]: Parameters<typeof fetch>): Promise<Response> {
    const givenUp = new AbortController()
    const signal = AbortSignal.any([givenUp.signal, ...(init?.signal ? [init.signal] : [])])
    transport.failure = undefined

    function giveUp(failure: ModelFailure): unknown {
      transport.failure ??= failure
      givenUp.abort(new Error(transport.failure.kind))
      return givenUp.signal.reason
    }

    async function watched<T>(wait: () => Promise<T>, hasBegun: boolean): Promise<T> {
      const said = `The service sent nothing for ${STALL_LIMIT_MS / 1000} s`
      const timer = setTimeout(giveUp, STALL_LIMIT_MS, { kind: 'network_error', said })
      try {
        return await wait()
      } catch (error) {
        throw init?.signal?.aborted ? error : giveUp(networkFailure(error, hasBegun))
      } finally {
        clearTimeout(timer)
      }
    }

    /** Whether the pause is short enough to sit it out. */
    function leaveAlone(pause: number): boolean {
      const isShort = pause > 0 && pause <= MAX_PAUSE_MS
      if (isShort) pauses.set(service, Date.now() + pause)
      return isShort
    }

    async function ask(mayWait: boolean): Promise<Response> {
      const pauseLeft = (pauses.get(service) ?? 0) - Date.now()
      if (pauseLeft > 0) await sleep(pauseLeft, undefined, { signal })
      const response = await watched(() => fetchInPlace(input, { ...init, signal }), false)
      if (response.ok) return response
      const pause = retryAfterMs(response.headers)
      if (leaveAlone(pause) && mayWait) return response.body?.cancel().then(() => ask(false)) ?? ask(false)
      const body = await watched(() => response.text(), true)
      const failure = serviceFailure(body, response.status)
      const isHaste = isConversation && failure.kind === 'rate_limited'
      if (isHaste && leaveAlone(saidPauseMs(body)) && mayWait) return ask(false)
      const isLasting = failure.kind === 'rate_limited' && pause > LONGEST_HASTE_MS
      transport.failure = isLasting ? { ...failure, kind: 'usage_limit' } : withPause(failure, pause)
      return new Response(body, response)
    }

    const response = await ask(true)
    const reader = response.ok && response.body?.getReader()
    if (!reader) return response

    const decoder = new TextDecoder()
    let unread = ''
    let isStream = false
    const body = new ReadableStream<Uint8Array>({
      async pull(controller) {
        const { done, value } = await watched(() => reader.read(), true)
        if (!isStream) {
          unread += decoder.decode(value, { stream: !done })
          // By the content, not its type: some relays call their event stream text/html.
          isStream = /^(data|event):/m.test(unread)
          const isOver = done || unread.length > MAX_PREAMBLE_CHARS
          if (!isStream && (isOver || readWebPage(unread))) throw giveUp(unstreamed(unread))
        }
        if (done) return controller.close()
        controller.enqueue(value)
      },
      cancel: (reason) => reader.cancel(reason),
    })
    return new Response(body, response)
  }

  return transport
}

/** Some relays refuse with status 200. Anything else that is no stream does not come from a model service. */
function unstreamed(body: string): ModelFailure {
  const failure = serviceFailure(body)
  const answer = parseJson(body)
  const isRefusal = recordField(answer, 'error') || (isRecord(answer) && failure.kind !== 'refused')
  return isRefusal ? failure : { ...failure, kind: 'no_model_service' }
}

/** As other services say it in their answer: whoever is patient reads there how long to wait. */
function withPause(failure: ModelFailure, pause: number): ModelFailure {
  if (pause <= MAX_PAUSE_MS) return failure
  return { ...failure, said: `${failure.said ?? ''} (retry in ${Math.ceil(pause / 1000)} s)`.trim() }
}

/** Some say it only in words: "Please retry in 35.4s", "Try again in 20 ms". */
const SAID_PAUSE = /(?:retry|again) in ([\d.]+) ?(ms|s(?:ec\w*)?)\b/i

function saidPauseMs(body: string): number {
  const [, time = 0, unit] = SAID_PAUSE.exec(body) ?? []
  return Number(time) * (unit === 'ms' ? 1 : 1000) || 0
}

function retryAfterMs(headers: Headers): number {
  const value = headers.get('retry-after') ?? ''
  const ms = /^[\d.]+$/.test(value) ? Number(value) * 1000 : Date.parse(value) - Date.now()
  return ms > 0 ? ms : 0
}
