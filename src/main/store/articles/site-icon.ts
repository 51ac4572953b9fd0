import { readDatabaseLifecycle, withDatabaseLease } from '#main/db/connection.ts'
import { readArticleSiteIcon, updateArticleSiteIcon } from './article-fields.ts'

/**
 * The item's site icon as a data URL, or the empty text. An address is fetched once, with no lease held, and
 * replaced by the outcome, so an icon that cannot be had is not asked for again.
 */
export async function ensureArticleSiteIcon(
  articleId: string,
  fetchIcon: (url: string) => Promise<string>,
): Promise<string> {
  const { stored, generation } = await withDatabaseLease((db) => ({
    stored: readArticleSiteIcon(db, articleId),
    generation: readDatabaseLifecycle().generation,
  }))
  if (stored.startsWith('data:image/')) return stored
  if (!/^https?:\/\//i.test(stored)) return ''
  const icon = await fetchIcon(stored)
  await withDatabaseLease((db) => updateArticleSiteIcon(db, articleId, icon), generation)
  return icon
}
