import type { ReadableDatabase } from '#main/db/handle.ts'
import { rowToArticleSummary } from '#main/store/normalizers/article.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { readArticleSummaryCounts } from './counts.ts'
import { readArticleSummaryRowsForStore } from './summaries.ts'

export function readAllArticleSummaries(db: ReadableDatabase): ArticleSummary[] {
  const counts = readArticleSummaryCounts(db)
  return readArticleSummaryRowsForStore(db).map((row) => rowToArticleSummary(row, counts.get(row.id)))
}
