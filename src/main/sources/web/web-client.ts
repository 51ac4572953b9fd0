import type { LookupAddress } from 'node:dns'
import { lookup } from 'node:dns/promises'
import { SourceImportError } from '#ipc/article-import-boundary.ts'
import { proxyFor, proxyOfSystemFor } from '#main/app/proxy.ts'
import { untilAborted } from '#shared/waiting.ts'
import { hasPrivateHost, isPrivateAddress, literalAddressOf } from './private-network.ts'
import type { SingleAnswer, SingleRequest } from './request-worker.ts'
import { sendSingleRequest } from './single-request.ts'

/** The names and addresses of the network; tests bring their own. */
export interface Network {
  resolve(hostname: string): Promise<LookupAddress[]>
  isPrivate(address: string): boolean
  proxyFor?(url: URL): string | undefined
  proxyOfSystemFor?(url: URL): Promise<string | undefined>
}

/** On whose behalf a request is made. */
export interface WebAccess {
  signal: AbortSignal
  /** True for an address that the user typed, and for what a page of the private network names. */
  mayBePrivate: boolean
  headers?: Record<string, string>
  network?: Network
}

export interface WebRequest extends Pick<SingleRequest, 'mediaType' | 'maxBytes'> {
  accept: string
  maxRedirects: number
  timeoutMs: number
  /** For the headers of each answer on the way. */
  headersTimeoutMs?: number
}

export interface WebResponse extends Omit<SingleAnswer, 'location' | 'body'> {
  url: URL
  isPrivate: boolean
  body: Buffer | null
}

export const systemNetwork: Network = {
  resolve: (hostname) => lookup(hostname, { all: true }),
  isPrivate: isPrivateAddress,
  proxyFor,
  proxyOfSystemFor,
}

const REDIRECT_STATUSES = new Set([301, 302, 303, 307, 308])

const requestFailed = (reason: string) =>
  new SourceImportError('ARTICLE_IMPORT_REQUEST_FAILED', { cause: new Error(reason) })

export function parseWebAddress(address: string, base?: URL): URL {
  const url = URL.parse(address.trim(), base?.href)
  if (!url || url.username || url.password) throw new SourceImportError('ARTICLE_IMPORT_INVALID_URL')
  if (!/^https?:$/.test(url.protocol)) throw new SourceImportError('ARTICLE_IMPORT_UNSUPPORTED_PROTOCOL')
  return url
}

/** The addresses at which a host may be asked. Fails when it lies in the private network and must not. */
export async function allowedAddresses(
  url: URL,
  { mayBePrivate, network = systemNetwork }: Omit<WebAccess, 'signal'>,
): Promise<{ addresses: LookupAddress[]; isPrivate: boolean; proxy?: string }> {
  const proxy = network.proxyFor?.(url)
  if (proxy) {
    // Behind a proxy there may be no name server, so only the host as it is written can be judged.
    const isPrivate = hasPrivateHost(url)
    if (isPrivate && !mayBePrivate) throw requestFailed('The address lies in the private network')
    return { addresses: [], isPrivate, proxy }
  }
  const literal = literalAddressOf(url)
  const proxyOfSystem = await network.proxyOfSystemFor?.(url)
  const all = literal
    ? [{ address: literal, family: 0 }]
    : await network.resolve(url.hostname).catch((error: unknown) => {
        // Some names are known to the proxy alone.
        if (proxyOfSystem) return []
        throw error
      })
  const open = all.filter(({ address }) => !network.isPrivate(address))
  if (open.length > 0 || (proxyOfSystem && all.length === 0))
    return { addresses: open, isPrivate: false, ...(proxyOfSystem && { proxy: proxyOfSystem }) }
  if (!mayBePrivate) throw requestFailed('The address lies in the private network')
  return { addresses: all, isPrivate: true }
}

/** A GET without cookies or referrer. Fails with an import error, or with the reason of the caller's signal. */
export async function fetchFromWeb(url: URL, request: WebRequest, access: WebAccess): Promise<WebResponse> {
  const { accept, mediaType, maxBytes } = request
  const headers = { ...access.headers, accept }
  const limit = new AbortController()
  const limitTo = (ms: number) =>
    setTimeout(() => limit.abort(new SourceImportError('ARTICLE_IMPORT_TIMEOUT')), ms)
  const signal = AbortSignal.any([access.signal, limit.signal])
  const totalTimer = limitTo(request.timeoutMs)
  let headersTimer: ReturnType<typeof limitTo> | undefined
  let { mayBePrivate } = access
  try {
    for (let redirects = 0; redirects <= request.maxRedirects; redirects++) {
      headersTimer = limitTo(request.headersTimeoutMs ?? request.timeoutMs)
      const { isPrivate, ...route } = await untilAborted(
        allowedAddresses(url, { ...access, mayBePrivate }),
        signal,
      )
      const { location, body, ...head } = await sendSingleRequest(
        { url: url.href, ...route, headers, mediaType, maxBytes },
        signal,
        () => clearTimeout(headersTimer),
      )
      if (body === 'too-large') throw new SourceImportError('ARTICLE_IMPORT_RESPONSE_TOO_LARGE')
      if (!location || !REDIRECT_STATUSES.has(head.status)) {
        return { ...head, url, isPrivate, body: body && Buffer.from(body.buffer) }
      }
      // Header values arrive one character a byte, and servers write addresses in UTF-8.
      url = parseWebAddress(location.replace(/[\x80-\xff]/g, percentEncoded), url)
      mayBePrivate = isPrivate
    }
    throw requestFailed('Too many redirects')
  } catch (cause) {
    signal.throwIfAborted()
    throw cause instanceof SourceImportError
      ? cause
      : new SourceImportError('ARTICLE_IMPORT_REQUEST_FAILED', { cause })
  } finally {
    clearTimeout(totalTimer)
    clearTimeout(headersTimer)
  }
}

const percentEncoded = (byte: string) => `%${byte.charCodeAt(0).toString(16).toUpperCase()}`
