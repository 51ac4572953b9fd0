import { desc, eq, getTableColumns, inArray, or } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { articleBodies, articles } from '#main/db/schema.ts'
import {
  queueDeletedAnnotationThreadProjection,
  queueStoredArticleAnnotationThreadProjections,
} from '#main/store/reading-memory/projection-queue.ts'
import { trySyncArticleAnnotationMemoryEntries } from './annotation-memory.ts'
import { type BookText, rowToArticle } from '#main/store/normalizers/article.ts'
import { normalizeArticleReadingProgress } from '#main/store/normalizers/reading-progress.ts'
import { normalizeReaderChatState } from '#core/reader-chat/state.ts'
import type { ArticleUpsertPatch } from '#shared/library.ts'
import { uniqueNonEmptyStrings } from '#shared/runtime-guards.ts'
import {
  normalizeArticleSourceType,
  type Article,
  type ArticleIdentity,
} from '#shared/sources/article-types.ts'
import {
  deleteRemovedAssetReviews,
  trySoftDeleteAnnotationMemoryEntries,
  trySoftDeleteCommentMemoryEntries,
} from './memory-lifecycle.ts'
import { readArticleUpsertPatch } from './summaries.ts'
import { readArticleAnnotations, readArticleThreadRows } from './thread-reads.ts'
import { annotationToRow, commentToRow, insertThreadRow } from './thread-rows.ts'

type StoredThreads = ReturnType<typeof readArticleThreadRows>

const articleIdentityColumns = { id: articles.id, url: articles.url, canonicalUrl: articles.canonicalUrl }

const {
  ebookChapters: _chapters,
  ebookIndex: _index,
  ...bodyWithoutBookText
} = getTableColumns(articleBodies)

/** With a `bookText` that was read beforehand, or null for none, the stored one is not read. */
export function readArticleRows(
  db: StoreDatabase,
  articleId: string,
  bookText?: BookText | null,
): Article | null {
  const row = db
    .select({
      item: articles,
      body: bookText === undefined ? getTableColumns(articleBodies) : bodyWithoutBookText,
    })
    .from(articles)
    .leftJoin(articleBodies, eq(articleBodies.articleId, articles.id))
    .where(eq(articles.id, articleId))
    .get()
  if (!row) return null
  return rowToArticle({ ...row.item, ...row.body }, readArticleAnnotations(db, articleId), bookText)
}

/** The item with that id, else the most recently updated one that shares an address, crosswise included. */
export function findArticleByIdentityRows(
  db: StoreDatabase,
  identity: ArticleIdentity,
): ArticleIdentity | null {
  const identities = () => db.select(articleIdentityColumns).from(articles)
  const urls = uniqueNonEmptyStrings([identity.canonicalUrl, identity.url])
  return (
    identities().where(eq(articles.id, identity.id)).get() ??
    identities()
      .where(or(inArray(articles.canonicalUrl, urls), inArray(articles.url, urls)))
      .orderBy(desc(articles.updatedAt))
      .get() ??
    null
  )
}

/**
 * Stores an item with exactly the annotations given: whoever saves a stored item reads its annotations again
 * just before. Other fields that the record lacks keep their stored values.
 */
export function saveArticleRows(db: StoreDatabase, article: Article): ArticleUpsertPatch {
  return executorOf(db).transaction(() => {
    const stored = readArticleThreadRows(db, article.id)
    writeItem(db, article)
    replaceThreads(db, article, stored)
    updateReadingMemory(db, article, stored)
    const patch = readArticleUpsertPatch(db, article.id)
    if (!patch) throw new Error('ARTICLE_SAVE_FAILED')
    return patch
  })
}

function writeItem(db: StoreDatabase, article: Article): void {
  const sourceType = normalizeArticleSourceType(article.sourceType)
  const item = {
    url: article.url,
    canonicalUrl: article.canonicalUrl,
    sourceType,
    title: article.title,
    byline: article.byline,
    excerpt: article.excerpt,
    siteName: article.siteName,
    siteIconUrl: article.siteIconUrl,
    themeColor: article.themeColor,
    contentHash: article.contentHash,
    ebookMetadata: article.ebook?.metadata,
    pdfMetadata: article.pdf?.metadata,
    textMetadata: article.text,
    readingProgress: normalizeArticleReadingProgress(article.readingProgress, sourceType),
    readerChatState: normalizeReaderChatState(article.readerChatState, article.id),
    updatedAt: article.updatedAt,
  }
  db.insert(articles)
    .values({ id: article.id, createdAt: article.createdAt, ...item })
    .onConflictDoUpdate({ target: articles.id, set: item })
    .run()

  const body = {
    articleId: article.id,
    leadImageUrl: article.leadImageUrl,
    contentHtml: sourceType === 'ebook' ? null : article.contentHtml,
    ebookChapters: article.ebook?.chapters,
    ebookIndex: article.ebook?.index,
    focusCoReadingPlan: article.focusCoReadingPlan,
  }
  // Not an upsert, which would serialize and bind a whole book twice.
  const { changes } = db.insert(articleBodies).values(body).onConflictDoNothing().run()
  if (changes === 0) db.update(articleBodies).set(body).where(eq(articleBodies.articleId, article.id)).run()
}

function replaceThreads(db: StoreDatabase, article: Article, stored: StoredThreads): void {
  const executor = executorOf(db)
  const storedAnnotations = new Map(stored.annotations.map((row) => [row.id, row]))
  const storedComments = new Map(stored.comments.map((row) => [row.id, row]))
  executor.run('delete from annotations where article_id = ?', article.id)
  for (const annotation of article.annotations) {
    insertThreadRow(
      executor,
      'annotations',
      annotationToRow(article.id, annotation, storedAnnotations.get(annotation.id)),
    )
    for (const comment of annotation.comments) {
      insertThreadRow(
        executor,
        'comments',
        commentToRow(annotation.id, comment, storedComments.get(comment.id)),
      )
    }
  }
}

function updateReadingMemory(db: StoreDatabase, article: Article, stored: StoredThreads): void {
  const executor = executorOf(db)
  const articleId = article.id
  const now = new Date().toISOString()
  const removed = removedArticleAnnotationSources(article, stored)

  deleteRemovedAssetReviews(executor, { articleId, ...removed })
  queueStoredArticleAnnotationThreadProjections(executor, { articleId, queuedAt: now })
  for (const annotationId of removed.annotationIds) {
    queueDeletedAnnotationThreadProjection(executor, { articleId, annotationId, queuedAt: now })
    trySoftDeleteAnnotationMemoryEntries(db, { articleId, annotationId, deletedAt: now })
  }
  trySoftDeleteCommentMemoryEntries(db, { articleId, commentIds: removed.commentIds, deletedAt: now })
  trySyncArticleAnnotationMemoryEntries(db, article)
}

function removedArticleAnnotationSources({ annotations }: Article, stored: StoredThreads) {
  const keptAnnotations = new Set(annotations.map(({ id }) => id))
  const keptComments = new Set(annotations.flatMap(({ comments }) => comments.map(({ id }) => id)))
  return {
    annotationIds: stored.annotations.map(({ id }) => id).filter((id) => !keptAnnotations.has(id)),
    commentIds: stored.comments
      .filter((row) => keptAnnotations.has(row.annotation_id) && !keptComments.has(row.id))
      .map(({ id }) => id),
    distillationAnnotationIds: annotations.filter(({ distillation }) => !distillation).map(({ id }) => id),
  }
}
