import type { ReadableDatabase, WritableDatabase } from '#main/db/handle.ts'
import { parseStoredJson, storedJson, updateRow } from '#main/db/rows.ts'
import type { ArticleUpsertPatch } from '#shared/library.ts'
import { isRecord, stringField } from '#shared/runtime-guards.ts'
import type { ArticleMetadataInput, EbookFormat } from '#shared/sources/article-types.ts'
import { readArticleUpsertPatch } from './summaries.ts'

export function touchArticle(db: WritableDatabase, articleId: string, updatedAt: string): void {
  db.run('update articles set updated_at = ? where id = ?', updatedAt, articleId)
}

export function readArticleCover(db: ReadableDatabase, articleId: string): string {
  return stringField(db.value('select lead_image_url from article_bodies where article_id = ?', articleId))
}

export function readArticleSiteIcon(db: ReadableDatabase, articleId: string): string {
  return stringField(db.value('select site_icon_url from articles where id = ?', articleId))
}

export function hasArticleOfSite(db: ReadableDatabase, origin: string): boolean {
  // A range, for which the index serves: "0" follows the slash.
  return db.value('select 1 from articles where url >= ? and url < ?', `${origin}/`, `${origin}0`) === 1
}

export function updateArticleSiteIcon(db: WritableDatabase, articleId: string, siteIconUrl: string): void {
  db.run('update articles set site_icon_url = ? where id = ?', siteIconUrl, articleId)
}

/** Sets title and byline; a PDF's author follows the byline, an e-book's display title the title. */
export function updateArticleMetadata(
  db: WritableDatabase,
  input: ArticleMetadataInput & { updatedAt?: string },
): ArticleUpsertPatch | null {
  const source = readSourceMetadata(db, input.articleId)
  if (!source) return null
  const { sourceType, ebook, pdf } = source
  const title = input.title.trim().normalize()
  const byline = input.byline?.trim().normalize() || undefined
  updateRow(db, 'articles', input.articleId, {
    title,
    byline: byline ?? null,
    pdf_metadata: sourceType === 'pdf' && isRecord(pdf) ? storedJson({ ...pdf, author: byline }) : undefined,
    ebook_metadata:
      sourceType === 'ebook' && isRecord(ebook) ? storedJson({ ...ebook, displayTitle: title }) : undefined,
    updated_at: input.updatedAt ?? new Date().toISOString(),
  })
  return readArticleUpsertPatch(db, input.articleId, { type: 'metadata' })
}

/** Null when the item is no e-book or has that format already. */
export function updateArticleEbookFormat(
  db: WritableDatabase,
  articleId: string,
  format: EbookFormat,
): ArticleUpsertPatch | null {
  const source = readSourceMetadata(db, articleId)
  if (source?.sourceType !== 'ebook') return null
  const metadata = isRecord(source.ebook) ? source.ebook : {}
  if (metadata.format === format) return null
  updateRow(db, 'articles', articleId, {
    ebook_metadata: storedJson({ ...metadata, format }),
    updated_at: new Date().toISOString(),
  })
  return readArticleUpsertPatch(db, articleId, { type: 'metadata' })
}

function readSourceMetadata(db: ReadableDatabase, articleId: string) {
  const row = db.get<{ source_type: string; ebook_metadata: string | null; pdf_metadata: string | null }>(
    'select source_type, ebook_metadata, pdf_metadata from articles where id = ?',
    articleId,
  )
  return (
    row && {
      sourceType: row.source_type,
      ebook: parseStoredJson(row.ebook_metadata),
      pdf: parseStoredJson(row.pdf_metadata),
    }
  )
}
