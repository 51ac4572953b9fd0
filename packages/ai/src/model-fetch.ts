import { networkFailureReason } from '#shared/http.ts'
import { describeWebPage, type Refusal } from './errors.ts'

const STALL_LIMIT_MS = 120_000

/** The `fetch` of one model request, and what it saw go wrong. The wires' SDKs each hide or reword that. */
export interface ModelTransport {
  fetch: typeof fetch
  failure?: string
  /** The last answer, if that was one. */
  refusal?: Refusal
}

/** Gives up after two minutes without a byte: the layer's own limit covers only the wait for the headers. */
export function createModelTransport(): ModelTransport {
  const transport: ModelTransport = { fetch: modelFetch }

  async function modelFetch(...[input, init]: Parameters<typeof fetch>): Promise<Response> {
    const givenUp = new AbortController()
    const signal = AbortSignal.any([givenUp.signal, ...(init?.signal ? [init.signal] : [])])
    transport.failure = transport.refusal = undefined

    function giveUp(failure: string): unknown {
      transport.failure ??= failure
      givenUp.abort(new Error(transport.failure))
      return givenUp.signal.reason
    }

    async function watched<T>(wait: () => Promise<T>): Promise<T> {
      const stalled = `Request timed out: the service sent nothing for ${STALL_LIMIT_MS / 1000} s`
      const timer = setTimeout(giveUp, STALL_LIMIT_MS, stalled)
      try {
        return await wait()
      } catch (error) {
        throw init?.signal?.aborted ? error : giveUp(`Network error: ${networkFailureReason(error)}`)
      } finally {
        clearTimeout(timer)
      }
    }

    const response = await watched(() => fetch(input, { ...init, signal }))
    if (!response.ok) transport.refusal = { status: response.status, retryAfterMs: retryAfterMs(response) }
    const reader = response.body?.getReader()
    if (!reader) return response

    let isFirstChunk = true
    const body = new ReadableStream<Uint8Array>({
      async pull(controller) {
        const { done, value } = await watched(() => reader.read())
        if (done) return controller.close()
        // By the content, not its type: some relays call their event stream text/html.
        const page = isFirstChunk && describeWebPage(new TextDecoder().decode(value))
        if (page) throw giveUp(response.ok ? page : `${response.status} ${page}`)
        isFirstChunk = false
        controller.enqueue(value)
      },
      cancel: (reason) => reader.cancel(reason),
    })
    return new Response(body, response)
  }

  return transport
}

function retryAfterMs({ headers }: Response): number | undefined {
  const [exact, after] = [headers.get('retry-after-ms'), headers.get('retry-after')]
  const ms = exact
    ? Number(exact)
    : after
      ? Number(after) * 1000 || Date.parse(after) - Date.now()
      : Number.NaN
  return Number.isFinite(ms) ? Math.max(0, ms) : undefined
}
