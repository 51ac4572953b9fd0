import { networkFailureReason } from '#shared/http.ts'
import { describeWebPage } from './errors.ts'

const STALL_LIMIT_MS = 120_000

/** The `fetch` of one model request, and what it saw go wrong. The wires' SDKs each hide or reword that. */
export interface ModelTransport {
  fetch: typeof fetch
  failure?: string
  /** The status of the last answer, if that was a refusal. */
  refusedWith?: number
}

/** Question and key go to the given address and no other. */
export async function fetchInPlace(...[input, init]: Parameters<typeof fetch>): Promise<Response> {
  const response = await fetch(input, { ...init, redirect: 'manual' })
  const location = response.headers.get('location')
  if (response.status < 300 || response.status > 399 || !location) return response
  await response.body?.cancel()
  const host = URL.parse(location, response.url)?.host
  throw new Error(`The address redirects to ${host}, which is not followed. Check the address.`)
}

/** Gives up after two minutes without a byte: the layer's own limit covers only the wait for the headers. */
export function createModelTransport(): ModelTransport {
  const transport: ModelTransport = { fetch: modelFetch }

  async function modelFetch(...[input, init]: Parameters<typeof fetch>): Promise<Response> {
    const givenUp = new AbortController()
    const signal = AbortSignal.any([givenUp.signal, ...(init?.signal ? [init.signal] : [])])
    transport.failure = transport.refusedWith = undefined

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

    const response = await watched(() => fetchInPlace(input, { ...init, signal }))
    if (!response.ok) transport.refusedWith = response.status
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
