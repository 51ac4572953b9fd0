import { SourceImportError } from '#ipc/article-import-boundary.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { readSiteState } from '#main/store/articles/article-fields.ts'
import { readsInWorker } from '#main/store/reads.ts'
import type { FetchedPicture } from '#shell/types.ts'
import { lookUpPatiently } from './patient-lookup.ts'
import { hasLocalName, hasPrivateHost } from './private-network.ts'
import { sendSingleRequest } from './single-request.ts'
import { allowedAddresses, parseWebAddress, systemNetwork } from './web-client.ts'

const MAX_BYTES = 32 * 1024 * 1024
const TIMEOUT_MS = 60_000

const MAX_REDIRECTS = 5

// Strangers name these addresses. A site in the private network gives only the pictures that its own pages show, of
// those that the reader has brought in: a request for any other address may do something there.

const network = { ...systemNetwork, resolve: lookUpPatiently }

/**
 * A name can lead elsewhere by the time that the browser looks it up, but over https that machine would have to prove
 * the name.
 */
export async function mayLoadPicture(address: string): Promise<boolean> {
  const url = parseWebAddress(address)
  // A browser takes these for this machine even where the system doesn't know them.
  if (hasPrivateHost(url)) return isShownByItsSite(url)
  try {
    await allowedAddresses(url, { mayBePrivate: false, network })
    return true
  } catch (error) {
    // Without a name server the browser may still have kept the picture.
    return !(error instanceof SourceImportError) || isShownByItsSite(url)
  }
}

/** For plain http, from the very address that was checked. */
export async function fetchPicture(address: string, userAgent = ''): Promise<FetchedPicture> {
  const url = parseWebAddress(address)
  // A name that anyone can register may have been given to a machine here since its page was read.
  const mayBePrivate = hasLocalName(url) && (await isShownByItsSite(url))
  const { isPrivate, ...route } = await allowedAddresses(url, { mayBePrivate, network })
  const headers = { 'user-agent': userAgent, accept: 'image/avif,image/webp,image/apng,image/*,*/*;q=0.8' }
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  for (let next = url, redirects = 0; ; redirects++) {
    const request = { url: next.href, ...route, headers, mediaType: /^/, maxBytes: MAX_BYTES }
    const { body, ...head } = await sendSingleRequest(request, signal, () => {})
    if (body === 'too-large') throw new Error('The picture is too large')
    const target = head.location === null ? null : URL.parse(head.location, next)
    // The page asks for any other redirect anew, but this site's page does not show where its own leads.
    if (!isPrivate || target?.origin !== url.origin || redirects === MAX_REDIRECTS)
      return { ...head, location: target && target.href, body: body && Buffer.from(body.buffer) }
    next = target
  }
}

let last = { key: '', pictures: Promise.resolve(new Set<string>()) }

function isShownByItsSite({ origin, href }: URL): Promise<boolean> {
  return withDatabaseLease(async (db) => {
    const state = readSiteState(db, origin)
    if (!state) return false
    const key = `${origin} ${state}`
    if (key !== last.key)
      last = { key, pictures: readsInWorker.sitePictures(db, origin).then((all) => new Set(all)) }
    return (await last.pictures).has(href)
  })
}
