import type { ReadableDatabase } from '#main/db/handle.ts'
import { measureStoreRead, type StoreReadProfile } from '#main/db/read-profile.ts'
import {
  articleSummaryColumns,
  rowToArticleSummary,
  type ArticleSummaryRow,
} from '#main/store/normalizers/article.ts'
import type { ArticleChange, ArticleUpsertPatch } from '#shared/library.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { readArticleSummaryCountsForArticles } from './counts.ts'

export const selectArticleSummaries = `select ${articleSummaryColumns.join()} from articles`

export function readArticleSummary(db: ReadableDatabase, articleId: string): ArticleSummary | null {
  const row = db.get<ArticleSummaryRow>(`${selectArticleSummaries} where id = ?`, articleId)
  if (!row) return null
  return rowToArticleSummary(row, readArticleSummaryCountsForArticles(db, [articleId]).get(articleId))
}

export function readArticleRevision(db: ReadableDatabase, articleId: string): number {
  return db.value<number>('select revision from articles where id = ?', articleId) ?? 0
}

/** Returns the patch that tells the windows of a change to an item. Returns null if the item was deleted. */
export function readArticleUpsertPatch(
  db: ReadableDatabase,
  articleId: string,
  change?: ArticleChange,
): ArticleUpsertPatch | null {
  const article = readArticleSummary(db, articleId)
  return article && { type: 'article-upsert', article, revision: readArticleRevision(db, articleId), change }
}

/** Every item, most recently updated first. */
export function readArticleSummaryRowsForStore(
  db: ReadableDatabase,
  profile?: StoreReadProfile,
): ArticleSummaryRow[] {
  return measureStoreRead(profile, 'read_article_summaries', () =>
    db.all(`${selectArticleSummaries} order by updated_at desc`),
  )
}
