import { SourceImportError } from '#ipc/article-import-boundary.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { hasArticleOfSite } from '#main/store/articles/article-fields.ts'
import type { FetchedPicture } from '#shell/types.ts'
import { hasLocalName } from './private-network.ts'
import { sendSingleRequest } from './single-request.ts'
import { allowedAddresses, parseWebAddress } from './web-client.ts'

const MAX_BYTES = 32 * 1024 * 1024
const TIMEOUT_MS = 60_000

// Strangers name these addresses. The private network gives pictures only to pages of the same site, which the reader
// has brought in.

/**
 * A name can lead elsewhere by the time that the browser looks it up, but over https that machine would have to prove
 * the name.
 */
export async function mayLoadPicture(address: string): Promise<boolean> {
  const url = parseWebAddress(address)
  try {
    await allowedAddresses(url, { mayBePrivate: false })
    return true
  } catch (error) {
    // Without a name server the browser may still have kept the picture.
    return !(error instanceof SourceImportError) || isOfReadSite(url)
  }
}

/** For plain http, from the very address that was checked. */
export async function fetchPicture(address: string, userAgent = ''): Promise<FetchedPicture> {
  const url = parseWebAddress(address)
  // A name that anyone can register may have been given to a machine here since its page was read.
  const mayBePrivate = hasLocalName(url) && (await isOfReadSite(url))
  const { addresses, proxy } = await allowedAddresses(url, { mayBePrivate })
  const headers = { 'user-agent': userAgent, accept: 'image/avif,image/webp,image/apng,image/*,*/*;q=0.8' }
  const request = { url: url.href, addresses, proxy, headers, mediaType: /^/, maxBytes: MAX_BYTES }
  const { body, ...head } = await sendSingleRequest(request, AbortSignal.timeout(TIMEOUT_MS), () => {})
  if (body === 'too-large') throw new Error('The picture is too large')
  return { ...head, body: body && Buffer.from(body.buffer) }
}

const isOfReadSite = ({ origin }: URL) => withDatabaseLease((db) => hasArticleOfSite(db, origin))
