import { eq } from 'drizzle-orm'
import { DesktopIpcError } from '#ipc/errors/desktop-ipc-error.ts'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { articles } from '#main/db/schema.ts'
import { normalizeArticleReadingProgress } from '#main/store/normalizers/reading-progress.ts'
import { mergeReaderChatStates } from '#core/reader-chat/merge.ts'
import { createReaderChatState, normalizeReaderChatState } from '#core/reader-chat/state.ts'
import type { ArticleReaderChatStatePatch, ArticleReadingProgressResult } from '#shared/library.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'
import type { ReaderChatAssistantInput, ReaderChatState } from '#shared/sources/reader-chat.ts'

// These writes answer their patch also for an item that is not stored.

export function saveArticleReadingProgressRows(
  db: StoreDatabase,
  articleId: string,
  progress: ArticleReadingProgress,
): ArticleReadingProgressResult {
  const readingProgress = normalizeArticleReadingProgress(progress) ?? progress
  const { updatedAt } = readingProgress
  db.update(articles).set({ readingProgress, updatedAt }).where(eq(articles.id, articleId)).run()
  return { articleId, readingProgress, updatedAt }
}

export function selectArticleChatAssistantRows(
  db: StoreDatabase,
  { articleId, selectedAssistantId, initialSessionId }: ReaderChatAssistantInput,
): ArticleReaderChatStatePatch {
  return executorOf(db).transaction(() => {
    const stored = readChatState(db, articleId)
    const state = stored
      ? { ...stored, selectedAssistantId, updatedAt: new Date().toISOString() }
      : createReaderChatState(articleId, initialSessionId, selectedAssistantId)
    return writeArticleReaderChatStateRows(db, articleId, state)
  })
}

/** Merges the state into the stored one; without a state the chat is cleared. */
export function saveArticleReaderChatStateRows(
  db: StoreDatabase,
  articleId: string,
  state: ReaderChatState | undefined,
): ArticleReaderChatStatePatch {
  if (!state) return writeArticleReaderChatStateRows(db, articleId, undefined)
  const incoming = requireChatState(state, articleId)
  return executorOf(db).transaction(() => {
    const stored = readChatState(db, articleId)
    return writeArticleReaderChatStateRows(
      db,
      articleId,
      stored ? mergeReaderChatStates(stored, incoming) : incoming,
    )
  })
}

export function writeArticleReaderChatStateRows(
  db: StoreDatabase,
  articleId: string,
  state: ReaderChatState | undefined,
): ArticleReaderChatStatePatch {
  const readerChatState = state && requireChatState(state, articleId)
  const updatedAt = readerChatState?.updatedAt ?? new Date().toISOString()
  db.update(articles)
    .set({ readerChatState: readerChatState ?? null, updatedAt })
    .where(eq(articles.id, articleId))
    .run()
  return {
    type: 'article-reader-chat-state',
    articleId,
    ...(readerChatState && { readerChatState }),
    updatedAt,
  }
}

export function readChatState(db: StoreDatabase, articleId: string): ReaderChatState | undefined {
  const item = db
    .select({ chat: articles.readerChatState })
    .from(articles)
    .where(eq(articles.id, articleId))
    .get()
  return normalizeReaderChatState(item?.chat, articleId)
}

/** An unusable state must not pass for none, which would clear the stored chat. */
function requireChatState(state: ReaderChatState, articleId: string): ReaderChatState {
  const normalized = normalizeReaderChatState(state, articleId)
  if (!normalized) throw new DesktopIpcError('IPC_INVALID_ARGS')
  return normalized
}
