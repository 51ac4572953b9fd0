import { eq } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { articleBodies } from '#main/db/schema.ts'
import { rowToBookText } from '#main/store/normalizers/article.ts'
import type { EbookChapter } from '#shared/sources/article-types.ts'
import type { EpubBookIndex } from '#shared/sources/epub-index.ts'

// Either may be tens of megabytes: not for the main thread.

export function readBookChapterRows(db: StoreDatabase, articleId: string): EbookChapter[] {
  const { ebookChapters } = articleBodies
  const row = db
    .select({ ebookChapters })
    .from(articleBodies)
    .where(eq(articleBodies.articleId, articleId))
    .get()
  return rowToBookText(row ?? {}).chapters
}

export function readBookIndexRows(db: StoreDatabase, articleId: string): EpubBookIndex | undefined {
  const { ebookIndex } = articleBodies
  const row = db
    .select({ ebookIndex })
    .from(articleBodies)
    .where(eq(articleBodies.articleId, articleId))
    .get()
  return rowToBookText(row ?? {}).index
}
