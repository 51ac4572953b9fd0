import type { ArticleUpsertPatch } from '#shared/library.ts'
import type { Article, ArticleIdentity } from '#shared/sources/article-types.ts'

/** What imports use of the store. */
export interface ArticleImportRepository {
  findArticleByIdentity(identity: ArticleIdentity): ArticleIdentity | null
  readArticle(id: string): Promise<Article | null>
  saveArticle(article: Article): ArticleUpsertPatch | Promise<ArticleUpsertPatch>
}
