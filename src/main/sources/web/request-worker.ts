import type { LookupAddress } from 'node:dns'
import { type MessagePort, parentPort } from 'node:worker_threads'
import { Agent, fetch, ProxyAgent, type Response } from 'undici'

/** One GET. No redirect is followed and no name server asked. */
export interface SingleRequest {
  url: string
  /** Those that were checked: asked again, a name server could answer otherwise. */
  addresses: LookupAddress[]
  /** Then it is the proxy that looks the name up. */
  proxy?: string
  headers: Record<string, string>
  /** Only the body of a success with such a media type is read. */
  mediaType: RegExp
  maxBytes: number
}

export interface SingleAnswer {
  status: number
  ok: boolean
  /** In small letters, without parameters. */
  mediaType: string
  charset?: string
  location: string | null
  body: Uint8Array<ArrayBuffer> | 'too-large' | null
}

export type RequestReport =
  | { type: 'headers' }
  | { type: 'answer'; answer: SingleAnswer }
  | { type: 'failure'; error: unknown }

parentPort?.on('message', ({ request, port }: { request: SingleRequest; port: MessagePort }) => {
  serve(request, port).catch((error: unknown) => report(port, { type: 'failure', error }))
})

function report(port: MessagePort, message: RequestReport, transfer: ArrayBuffer[] = []): void {
  port.postMessage(message, transfer)
}

/** The request ends when its port is closed. */
async function serve(request: SingleRequest, port: MessagePort): Promise<void> {
  const { url, addresses, proxy, headers, mediaType, maxBytes } = request
  const dispatcher = proxy
    ? new ProxyAgent({ uri: proxy, proxyTunnel: false })
    : new Agent({
        connect: { autoSelectFamily: true, lookup: (_hostname, _options, answer) => answer(null, addresses) },
      })
  port.once('close', () => void dispatcher.destroy())
  const response = await fetch(url, { dispatcher, headers, redirect: 'manual' })
  report(port, { type: 'headers' })
  const head = describe(response)
  const body = head.ok && mediaType.test(head.mediaType) ? await readBody(response, maxBytes) : null
  report(port, { type: 'answer', answer: { ...head, body } }, body instanceof Uint8Array ? [body.buffer] : [])
}

function describe({ status, ok, headers }: Response) {
  const contentType = headers.get('content-type') ?? ''
  return {
    status,
    ok,
    mediaType: contentType
      .replace(/[;,].*/s, '')
      .trim()
      .toLowerCase(),
    charset: /charset\s*=\s*["']?([\w:.-]+)/i.exec(contentType)?.[1],
    location: headers.get('location'),
  }
}

/** Counts what arrives after unpacking, whatever was declared. */
async function readBody({ headers, body }: Response, maxBytes: number): Promise<SingleAnswer['body']> {
  if (Number(headers.get('content-length')) > maxBytes) return 'too-large'
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    if ((size += chunk.length) > maxBytes) return 'too-large'
    chunks.push(chunk)
  }
  // A copy, since a small buffer shares its memory and cannot be given away.
  return new Uint8Array(Buffer.concat(chunks))
}
