import { SourceImportError } from '#ipc/article-import-boundary.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { hasArticleOfSite } from '#main/store/articles/article-fields.ts'
import { allowedAddresses, parseWebAddress } from './web-client.ts'

/**
 * Whether a window may load a picture, whose address a stranger has named. The private network gives pictures only to
 * pages of the same site, which the reader has brought in.
 */
export async function mayShowPicture(address: string): Promise<boolean> {
  try {
    await allowedAddresses(parseWebAddress(address), { mayBePrivate: false })
    return true
  } catch (error) {
    // Without a name server the browser may still have kept the picture.
    if (!(error instanceof SourceImportError)) return true
    return withDatabaseLease((db) => hasArticleOfSite(db, new URL(address).origin)).catch(() => false)
  }
}
