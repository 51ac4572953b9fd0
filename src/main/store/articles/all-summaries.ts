import type { StoreDatabase } from '#main/db/connection.ts'
import { wholeLibraryRead } from '#main/store/large-library.ts'
import { rowToArticleSummary } from '#main/store/normalizers/article.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { readArticleSummaryCounts } from './counts.ts'
import { readArticleSummaryRowsForStore } from './summaries.ts'

export const readAllArticleSummaries = wholeLibraryRead(import.meta.url, selectAllArticleSummaries)

export function selectAllArticleSummaries(db: StoreDatabase): ArticleSummary[] {
  const counts = readArticleSummaryCounts(db)
  return readArticleSummaryRowsForStore(db).map((row) => rowToArticleSummary(row, counts.get(row.id)))
}
