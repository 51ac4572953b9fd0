import type { StoreDatabase } from '#main/db/connection.ts'
import { inReadingWorker } from '#main/db/reading-worker.ts'
import { rowToArticleSummary } from '#main/store/normalizers/article.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { readArticleSummaryCounts } from './counts.ts'
import { readArticleSummaryRowsForStore } from './summaries.ts'

export const readAllArticleSummaries = inReadingWorker(import.meta.url, selectAllArticleSummaries)

export function selectAllArticleSummaries(db: StoreDatabase): ArticleSummary[] {
  const counts = readArticleSummaryCounts(db)
  return readArticleSummaryRowsForStore(db).map((row) => rowToArticleSummary(row, counts.get(row.id)))
}
