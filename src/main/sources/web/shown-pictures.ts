import { SourceImportError } from '#ipc/article-import-boundary.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { hasArticleOfSite } from '#main/store/articles/article-fields.ts'
import type { PictureAnswer } from '#shell/types.ts'
import { hasLocalName } from './private-network.ts'
import { sendSingleRequest } from './single-request.ts'
import { allowedAddresses, parseWebAddress } from './web-client.ts'

const MAX_BYTES = 32 * 1024 * 1024
const TIMEOUT_MS = 60_000

/**
 * How a window gets a picture, whose address a stranger has named. The private network gives pictures only to pages of
 * the same site, which the reader has brought in.
 */
export async function answerPicture(address: string, userAgent: string): Promise<PictureAnswer> {
  const url = parseWebAddress(address)
  if (url.protocol === 'https:') return (await mayLoad(url)) ? 'load' : 'refuse'
  // The browser would look the name up again, and it may lead elsewhere by then. With https that machine would have to
  // prove the name.
  // A name that anyone can register may have been given to a machine here since its page was read.
  const mayBePrivate = hasLocalName(url) && (await isOfReadSite(url))
  const { addresses, proxy } = await allowedAddresses(url, { mayBePrivate })
  const headers = { 'user-agent': userAgent, accept: 'image/avif,image/webp,image/apng,image/*,*/*;q=0.8' }
  const picture = await sendSingleRequest(
    { url: url.href, addresses, proxy, headers, mediaType: /^/, maxBytes: MAX_BYTES },
    AbortSignal.timeout(TIMEOUT_MS),
    () => {},
  )
  return picture.body === 'too-large'
    ? 'refuse'
    : { ...picture, body: picture.body && Buffer.from(picture.body) }
}

async function mayLoad(url: URL): Promise<boolean> {
  try {
    await allowedAddresses(url, { mayBePrivate: false })
    return true
  } catch (error) {
    // Without a name server the browser may still have kept the picture.
    return !(error instanceof SourceImportError) || isOfReadSite(url)
  }
}

const isOfReadSite = ({ origin }: URL) => withDatabaseLease((db) => hasArticleOfSite(db, origin))
