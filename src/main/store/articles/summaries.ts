import { desc, getTableColumns } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { articles } from '#main/db/schema.ts'
import { rowToArticleSummary, type ArticleSummaryRow } from '#main/store/normalizers/article.ts'
import { measureStoreRead, type StoreReadProfile } from '#main/db/read-profile.ts'
import type { ArticleUpsertPatch } from '#shared/library.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { readArticleSummaryCountsForArticles } from './counts.ts'

const { siteIconUrl: _icon, readerChatState: _chat, ...summaryColumns } = getTableColumns(articles)

/** All of an item's row but its two heavy columns, the site icon and the chat. */
export const articleSummaryColumns = summaryColumns

/** The same columns as the select list of a plain statement. */
export const articleSummarySelectList = Object.entries(articleSummaryColumns)
  .map(([key, column]) => `${column.name} as ${key}`)
  .join(', ')

const selectSummary = `select ${articleSummarySelectList} from articles where id = ?`

export function readArticleSummaryRows(db: StoreDatabase, articleId: string): ArticleSummary | null {
  const row = executorOf(db).get<ArticleSummaryRow>(selectSummary, articleId)
  if (!row) return null
  return rowToArticleSummary(row, readArticleSummaryCountsForArticles(db, [articleId]).get(articleId))
}

/** What a write answers: the item as it now stands, or null when it is gone. */
export function readArticleUpsertPatch(db: StoreDatabase, articleId: string): ArticleUpsertPatch | null {
  const article = readArticleSummaryRows(db, articleId)
  return article && { type: 'article-upsert', article }
}

/** Every item, most recently updated first. */
export function readArticleSummaryRowsForStore(
  db: StoreDatabase,
  profile?: StoreReadProfile,
): ArticleSummaryRow[] {
  return measureStoreRead(profile, 'read_article_summaries', () =>
    db.select(articleSummaryColumns).from(articles).orderBy(desc(articles.updatedAt)).all(),
  )
}
