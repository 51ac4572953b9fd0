import { eq } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { articleBodies, articles } from '#main/db/schema.ts'
import type { ArticleUpsertPatch } from '#shared/library.ts'
import { isRecord, stringField } from '#shared/runtime-guards.ts'
import type { ArticleMetadataInput, EbookFormat } from '#shared/sources/article-types.ts'
import { readArticleUpsertPatch } from './summaries.ts'

export function touchArticleRows(db: StoreDatabase, articleId: string, updatedAt: string): void {
  executorOf(db).run('update articles set updated_at = ? where id = ?', updatedAt, articleId)
}

export function readArticleCoverRows(db: StoreDatabase, articleId: string): string {
  const body = db
    .select({ cover: articleBodies.leadImageUrl })
    .from(articleBodies)
    .where(eq(articleBodies.articleId, articleId))
    .get()
  return stringField(body?.cover)
}

export function readArticleSiteIconRawRows(db: StoreDatabase, articleId: string): string {
  const item = db
    .select({ icon: articles.siteIconUrl })
    .from(articles)
    .where(eq(articles.id, articleId))
    .get()
  return stringField(item?.icon)
}

export function updateArticleSiteIconRows(db: StoreDatabase, articleId: string, siteIconUrl: string): void {
  db.update(articles).set({ siteIconUrl }).where(eq(articles.id, articleId)).run()
}

/** Sets title and byline; a PDF's author follows the byline, an e-book's display title the title. */
export function updateArticleMetadataRows(
  db: StoreDatabase,
  input: ArticleMetadataInput & { updatedAt?: string },
): ArticleUpsertPatch | null {
  const source = readSourceMetadata(db, input.articleId)
  if (!source) return null
  const { sourceType, ebook, pdf } = source
  const title = input.title.trim()
  const byline = input.byline?.trim() || undefined
  db.update(articles)
    .set({
      title,
      byline: byline ?? null,
      pdfMetadata: sourceType === 'pdf' && isRecord(pdf) ? { ...pdf, author: byline } : undefined,
      ebookMetadata:
        sourceType === 'ebook' && isRecord(ebook) ? { ...ebook, displayTitle: title } : undefined,
      updatedAt: input.updatedAt ?? new Date().toISOString(),
    })
    .where(eq(articles.id, input.articleId))
    .run()
  return readArticleUpsertPatch(db, input.articleId)
}

/** Null when the item is no e-book or has that format already. */
export function updateArticleEbookFormatRows(
  db: StoreDatabase,
  articleId: string,
  format: EbookFormat,
): ArticleUpsertPatch | null {
  const source = readSourceMetadata(db, articleId)
  if (source?.sourceType !== 'ebook') return null
  const metadata = isRecord(source.ebook) ? source.ebook : {}
  if (metadata.format === format) return null
  db.update(articles)
    .set({ ebookMetadata: { ...metadata, format }, updatedAt: new Date().toISOString() })
    .where(eq(articles.id, articleId))
    .run()
  return readArticleUpsertPatch(db, articleId)
}

function readSourceMetadata(db: StoreDatabase, articleId: string) {
  return db
    .select({ sourceType: articles.sourceType, ebook: articles.ebookMetadata, pdf: articles.pdfMetadata })
    .from(articles)
    .where(eq(articles.id, articleId))
    .get()
}
