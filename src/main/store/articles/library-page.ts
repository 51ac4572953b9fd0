import type { ReadableDatabase } from '#main/db/handle.ts'
import { normalizePaging, pageClause } from '#main/db/paging.ts'
import { substringTest } from '#main/db/search-text.ts'
import { articleKind } from '#main/store/library/catalog-kinds.ts'
import {
  articleSummaryColumns,
  rowToArticleSummary,
  type ArticleSummaryRow,
} from '#main/store/normalizers/article.ts'
import {
  normalizeArticleSourceType,
  type ArticleLibraryPage,
  type ArticleLibraryRequest,
} from '#shared/sources/article-types.ts'
import { readArticleSourceCounts, readArticleSummaryCountsForArticles } from './counts.ts'

/** One page of the items of a source type, newest first. */
export function readArticleLibraryPage(
  db: ReadableDatabase,
  request: ArticleLibraryRequest,
): ArticleLibraryPage {
  const source = normalizeArticleSourceType(request.source)
  const { page, pageSize, offset } = normalizePaging(request)
  const query = request.query?.trim() ?? ''

  const test = substringTest(query)
  const textCondition = test && `and (${articleKind.searchColumns.map(test.holds).join(' or ')})`
  // Names the index, because the query planner would use `articles_recent` and sort all items of the source type.
  const fromMatching = `from articles indexed by articles_source
    where source_type = @source ${textCondition ?? ''}`
  const parameters = { source, ...test?.parameters }
  const rows = db.all<ArticleSummaryRow>(
    `select ${articleSummaryColumns.join()} ${fromMatching}
     order by created_at desc, updated_at desc, title ${pageClause}`,
    { ...parameters, pageSize, offset },
  )
  const totalCount = db.value<number>(`select count(*) as count ${fromMatching}`, parameters) ?? 0
  const sourceCounts = readArticleSourceCounts(db)

  const ids = rows.map(({ id }) => id)
  const counts = readArticleSummaryCountsForArticles(db, ids)
  const articles = rows.map((row) => rowToArticleSummary(row, counts.get(row.id)))
  return { articles, page, pageSize, query, source, sourceCounts, totalCount }
}
