import { useMemo } from 'react'
import type { VarelithDesktopApi } from '#preload/desktop-api.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import {
  articleStorePatchCommit,
  type ArticleStore,
  type ArticleStoreProjection,
} from '#renderer/app/state/desktop/article-store.ts'
import { forgetUnsentMessages } from '#renderer/app/state/draft-keys.ts'
import type { Annotation, Comment } from '#shared/annotations.ts'
import type { ArticleReadingProgressResult, ArticleUpsertPatch } from '#shared/library.ts'
import type {
  Article,
  ArticleMetadataInput,
  ArticleReadingProgress,
  ArticleSummary,
} from '#shared/sources/article-types.ts'
import type { ReaderChatStateInput } from '#shared/sources/reader-chat.ts'
import {
  annotationsWithAddedAnnotation,
  annotationsWithAddedComment,
  annotationsWithoutDeletedComment,
  annotationsWithSavedColor,
  articleWithAnnotations,
} from './annotation-lists.ts'
import { createImportActions } from './import-actions.ts'

export type ArticleActions = ReturnType<typeof createArticleActions>

type UpsertRequest = () => Promise<ArticleUpsertPatch | null>

export function useAppArticleStoreActions(articleStore: ArticleStore) {
  return useMemo(() => createArticleActions(articleStore, getDesktopApi().article), [articleStore])
}

/** The window's way to change an article. Failures pass to the caller; no action shows a notice. */
export function createArticleActions(articleStore: ArticleStore, bridge: VarelithDesktopApi['article']) {
  const { runMutation } = articleStore

  /** For requests that answer the article's new summary, or null when their subject is gone. */
  function upsert(invoke: UpsertRequest, update: (article: Article, saved: ArticleSummary) => Article) {
    return runMutation({
      invoke,
      reconcile: (patch) =>
        patch
          ? {
              patches: [patch],
              current: {
                type: 'update',
                articleId: patch.article.id,
                update: (article) => update(article, patch.article),
              },
            }
          : { patches: [] },
    })
  }

  /** Answers the article's new update time, or undefined when nothing was stored. */
  async function changeNotes(
    invoke: UpsertRequest,
    change: (annotations: Annotation[], savedAt: string) => Annotation[],
  ) {
    const patch = await upsert(invoke, (article, { updatedAt }) =>
      articleWithAnnotations(article, change(article.annotations, updatedAt), updatedAt),
    )
    return patch?.article.updatedAt
  }

  return {
    ...createImportActions(articleStore, bridge),

    readArticle: (articleId: string) => bridge.getForReading(articleId),

    deleteArticle: async (articleId: string) => {
      await runMutation({
        invoke: () => bridge.delete(articleId),
        reconcile: (reply) => articleStorePatchCommit({ type: 'article-delete', articleId: reply.articleId }),
      })
      forgetUnsentMessages(articleId)
    },

    updateArticleMetadata: (input: ArticleMetadataInput) =>
      upsert(() => bridge.updateMetadata(input), articleWithMetadata),

    saveArticleAnnotation: (articleId: string, annotation: Annotation, updatedAt?: string) =>
      changeNotes(
        () => bridge.saveAnnotation({ articleId, annotation, updatedAt }),
        (annotations) => annotationsWithAddedAnnotation(annotations, annotation),
      ),

    saveArticleAnnotationColor: (articleId: string, annotationId: string, color: string, updatedAt: string) =>
      changeNotes(
        () => bridge.saveAnnotationColor({ articleId, annotationId, color, updatedAt }),
        (annotations) => annotationsWithSavedColor(annotations, annotationId, color, updatedAt),
      ),

    deleteArticleAnnotation: async (articleId: string, annotationId: string) => {
      const savedAt = await changeNotes(
        () => bridge.deleteAnnotation({ articleId, annotationId }),
        (annotations) => annotations.filter(({ id }) => id !== annotationId),
      )
      forgetUnsentMessages(articleId, annotationId)
      return savedAt
    },

    saveArticleComment: (articleId: string, annotationId: string, comment: Comment, updatedAt?: string) =>
      changeNotes(
        () => bridge.saveComment({ articleId, annotationId, comment, updatedAt }),
        (annotations) => annotationsWithAddedComment(annotations, annotationId, comment),
      ),

    deleteArticleComment: (articleId: string, annotationId: string, commentId: string) =>
      changeNotes(
        () => bridge.deleteComment({ articleId, annotationId, commentId }),
        (annotations, savedAt) =>
          annotationsWithoutDeletedComment(annotations, annotationId, commentId, savedAt),
      ),

    saveArticleReadingProgress: async (articleId: string, progress: ArticleReadingProgress) => {
      await runMutation({
        serialize: 'reading-progress',
        optimistic: progressProjection({
          articleId,
          readingProgress: progress,
          updatedAt: progress.updatedAt,
          revision: 0,
        }),
        invoke: () => bridge.saveReadingProgress({ articleId, progress }),
        reconcile: progressProjection,
      })
    },

    saveArticleReaderChatState: (request: ReaderChatStateInput) =>
      runMutation({ invoke: () => bridge.saveReaderChatState(request), reconcile: articleStorePatchCommit }),
  }
}

function progressProjection(result: ArticleReadingProgressResult): ArticleStoreProjection {
  const { articleId, readingProgress, updatedAt, revision } = result
  return {
    patches: [{ type: 'article-reading-progress', articleId, readingProgress, updatedAt, revision }],
    current: { type: 'update', articleId, update: (article) => ({ ...article, readingProgress, updatedAt }) },
  }
}

function articleWithMetadata(article: Article, saved: ArticleSummary): Article {
  return {
    ...article,
    title: saved.title,
    byline: saved.byline,
    updatedAt: saved.updatedAt,
    ...(article.pdf && saved.pdf && { pdf: { ...article.pdf, metadata: saved.pdf.metadata } }),
    ...(article.ebook && saved.ebook && { ebook: { ...article.ebook, metadata: saved.ebook.metadata } }),
  }
}
