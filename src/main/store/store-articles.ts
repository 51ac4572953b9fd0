import { logError } from '#main/app/logger.ts'
import {
  saveAnnotationColorRows,
  saveAnnotationDistillationRows,
  upsertAnnotationRows,
  upsertCommentRows,
} from './articles/annotation-writes.ts'
import {
  readArticleCoverRows,
  readArticleSiteIconRawRows,
  touchArticleRows,
  updateArticleEbookFormatRows,
  updateArticleMetadataRows,
  updateArticleSiteIconRows,
} from './articles/article-fields.ts'
import {
  deleteAnnotationRowsWithMemoryLifecycle,
  deleteArticleRowsWithMemoryLifecycle,
  deleteCommentRowsWithMemoryLifecycle,
} from './articles/deletions.ts'
import { readArticleLibraryPageRows } from './articles/library-page.ts'
import {
  saveArticleReaderChatStateRows,
  saveArticleReadingProgressRows,
  selectArticleChatAssistantRows,
} from './articles/reading-state.ts'
import { readArticleStatsSummaryRows, readLibraryActivity } from './articles/statistics.ts'
import { readArticleUpsertPatch } from './articles/summaries.ts'
import {
  deleteArticleTranslationRows,
  finalizeArticleTranslationRows,
  initializeArticleTranslationRows,
  readCurrentArticleTranslationRows,
  recoverInterruptedArticleTranslationRows,
  updateArticleTranslationSegmentRows,
} from './articles/translations.ts'
import { findArticleByIdentityRows, readArticleRows, saveArticleRows } from './articles/whole-article.ts'
import {
  getDatabase,
  readDatabaseLifecycle,
  withDatabaseLease,
  type StoreDatabase,
} from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { inReadingWorker } from '#main/db/reading-worker.ts'
import { hasLongBookText, readLongBookText } from './articles/long-book-text.ts'
import type { AnnotationIds, CommentIds } from '#shared/annotations.ts'
import type { ArticleReaderChatStatePatch, ArticleUpsertPatch } from '#shared/library.ts'
import type { Article, ArticleLibraryPage, ArticleLibraryRequest } from '#shared/sources/article-types.ts'
import type { ReaderChatStateInput } from '#shared/sources/reader-chat.ts'
import { backfillArticleAnnotationMemory } from './articles/annotation-memory.ts'
import { wholeLibraryRead } from './large-library.ts'
import { ArticleSourcePayloadError, type BookText } from './normalizers/article.ts'
import { onOpenDatabase } from './on-open-database.ts'
import { migratedDatabase } from './provider-key-migration.ts'
import * as settings from './settings-repository.ts'

// The way in to library items and their notes. Callers hold a database lease, except for the site icon.

export const findArticleByIdentity = onOpenDatabase(findArticleByIdentityRows)
export const readArticleCover = onOpenDatabase(readArticleCoverRows)
export const readArticleSummary = onOpenDatabase(
  (db: StoreDatabase, articleId: string) => readArticleUpsertPatch(db, articleId)?.article,
)
export const readImportSettings = onOpenDatabase(settings.readImportSettings)

export const saveArticle = onOpenDatabase(saveArticleRows)
export const updateArticleMetadata = onOpenDatabase(updateArticleMetadataRows)
export const updateArticleEbookFormat = onOpenDatabase(updateArticleEbookFormatRows)
export const saveArticleReadingProgress = onOpenDatabase(saveArticleReadingProgressRows)
export const deleteArticle = onOpenDatabase(deleteArticleRowsWithMemoryLifecycle)

export const saveArticleAnnotation = onOpenDatabase(upsertAnnotationRows)
export const saveArticleAnnotationColor = onOpenDatabase(saveAnnotationColorRows)
export const saveArticleAnnotationDistillation = onOpenDatabase(saveAnnotationDistillationRows)
export const saveArticleComment = onOpenDatabase(upsertCommentRows)

export const readCurrentArticleTranslation = onOpenDatabase(readCurrentArticleTranslationRows)
export const initializeArticleTranslation = onOpenDatabase(initializeArticleTranslationRows)
export const updateArticleTranslationSegment = onOpenDatabase(updateArticleTranslationSegmentRows)
export const finalizeArticleTranslation = onOpenDatabase(finalizeArticleTranslationRows)
export const recoverInterruptedArticleTranslation = onOpenDatabase(recoverInterruptedArticleTranslationRows)
export const deleteCurrentArticleTranslation = onOpenDatabase(deleteArticleTranslationRows)

export function readArticle(articleId: string): Promise<Article | null> {
  return readArticleWith(articleId, readLongBookText)
}

/** A long book comes without its chapters and index. */
export function readArticleForReading(articleId: string): Promise<Article | null> {
  return readArticleWith(articleId, async () => null)
}

async function readArticleWith(
  articleId: string,
  readLongText: (articleId: string) => Promise<BookText | null>,
): Promise<Article | null> {
  const db = await migratedDatabase()
  try {
    const bookText = hasLongBookText(db, articleId) ? await readLongText(articleId) : undefined
    const article = readArticleRows(db, articleId, bookText)
    if (article?.sourceType === 'pdf') backfillArticleAnnotationMemory(db, article)
    return article
  } catch (error) {
    if (error instanceof ArticleSourcePayloadError) {
      logError('article.source_payload_invalid', error, { articleId, sourceType: error.sourceType })
    }
    throw error
  }
}

const readLibraryPage = wholeLibraryRead(
  import.meta.resolve('./articles/library-page.ts'),
  readArticleLibraryPageRows,
)

export async function listLibraryArticles(request: ArticleLibraryRequest): Promise<ArticleLibraryPage> {
  const db = await migratedDatabase()
  return request.query ? readLibraryPage(request) : readArticleLibraryPageRows(db, request)
}

export const readArticleStatsSummaries = inReadingWorker(
  import.meta.resolve('./articles/statistics.ts'),
  readArticleStatsSummaryRows,
)

export const readReadingActivity = inReadingWorker(
  import.meta.resolve('./articles/statistics.ts'),
  readLibraryActivity,
)

/**
 * The item's site icon as a data URL, or the empty text. An address is fetched once, with no lease held, and
 * replaced by the outcome, so an icon that cannot be had is not asked for again.
 */
export async function ensureArticleSiteIcon(
  articleId: string,
  fetchIcon: (url: string) => Promise<string>,
): Promise<string> {
  const { stored, generation } = await withDatabaseLease(() => ({
    stored: readArticleSiteIconRawRows(getDatabase(), articleId),
    generation: readDatabaseLifecycle().generation,
  }))
  if (stored.startsWith('data:image/')) return stored
  if (!/^https?:\/\//i.test(stored)) return ''
  const icon = await fetchIcon(stored)
  await withDatabaseLease(() => updateArticleSiteIconRows(getDatabase(), articleId, icon), generation)
  return icon
}

export function saveArticleReaderChatState(input: ReaderChatStateInput): ArticleReaderChatStatePatch {
  return 'selectedAssistantId' in input
    ? selectArticleChatAssistantRows(getDatabase(), input)
    : saveArticleReaderChatStateRows(getDatabase(), input.articleId, input.readerChatState)
}

export function deleteArticleAnnotation(
  input: AnnotationIds & { updatedAt?: string },
): ArticleUpsertPatch | null {
  return deleteFromArticle(input, deleteAnnotationRowsWithMemoryLifecycle)
}

export function deleteArticleComment(input: CommentIds & { updatedAt?: string }): ArticleUpsertPatch | null {
  return deleteFromArticle(input, deleteCommentRowsWithMemoryLifecycle)
}

/** The item's time moves whether or not anything was left to delete. */
function deleteFromArticle<Input extends { articleId: string; updatedAt?: string }>(
  input: Input,
  deleteRows: (db: StoreDatabase, input: Input & { deletedAt: string }) => unknown,
): ArticleUpsertPatch | null {
  const db = getDatabase()
  const deletedAt = input.updatedAt ?? new Date().toISOString()
  return executorOf(db).transaction(() => {
    deleteRows(db, { ...input, deletedAt })
    touchArticleRows(db, input.articleId, deletedAt)
    return readArticleUpsertPatch(db, input.articleId)
  })
}
