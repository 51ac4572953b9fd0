import { DesktopIpcError } from '#ipc/errors/desktop-ipc-error.ts'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { queueStoredAnnotationThreadProjection } from '#main/store/reading-memory/projection-queue.ts'
import {
  trySyncArticleAnnotationMemoryEntries,
  trySyncStoredAnnotationMemoryEntries,
} from './annotation-memory.ts'
import type {
  AnnotationColorInput,
  AnnotationDistillationInput,
  AnnotationIds,
  AnnotationSaveInput,
  CommentSaveInput,
} from '#shared/annotations.ts'
import type { ArticleUpsertPatch } from '#shared/library.ts'
import { touchArticleRows } from './article-fields.ts'
import { deleteRemovedAssetReviews } from './memory-lifecycle.ts'
import { readArticleUpsertPatch } from './summaries.ts'
import { readAnnotationRow, readCommentRow, readThreadCommentRows } from './thread-reads.ts'
import {
  annotationToRow,
  commentToRow,
  distillationToRow,
  insertThreadRow,
  updateThreadRow,
} from './thread-rows.ts'

// Each write answers null, having written nothing, when the annotation is not one of the named item.

/** Stores the thread exactly as given, dropping comments that the sender lacks: meant for new highlights. */
export function upsertAnnotationRows(
  db: StoreDatabase,
  input: AnnotationSaveInput,
): ArticleUpsertPatch | null {
  const { articleId, annotation } = input
  const executor = executorOf(db)
  return executor.transaction(() => {
    const stored = readAnnotationRow(db, annotation.id)
    if (stored && stored.article_id !== articleId) return null
    const storedComments = new Map(stored && readThreadCommentRows(db, stored.id).map((row) => [row.id, row]))

    const write = stored ? updateThreadRow : insertThreadRow
    write(executor, 'annotations', annotationToRow(articleId, annotation, stored))
    if (stored) executor.run('delete from comments where annotation_id = ?', annotation.id)
    for (const comment of annotation.comments) {
      insertThreadRow(
        executor,
        'comments',
        commentToRow(annotation.id, comment, storedComments.get(comment.id)),
      )
    }

    const keptIds = new Set(annotation.comments.map(({ id }) => id))
    deleteRemovedAssetReviews(executor, {
      articleId,
      commentIds: [...storedComments.keys()].filter((id) => !keptIds.has(id)),
      distillationAnnotationIds: stored && !annotation.distillation ? [annotation.id] : [],
    })
    trySyncArticleAnnotationMemoryEntries(db, { id: articleId, annotations: [annotation] })
    return finishThreadWrite(
      db,
      { articleId, annotationId: annotation.id },
      input.updatedAt ?? annotation.updatedAt,
    )
  })
}

export function upsertCommentRows(db: StoreDatabase, input: CommentSaveInput): ArticleUpsertPatch | null {
  const { articleId, annotationId, comment } = input
  const executor = executorOf(db)
  return executor.transaction(() => {
    if (readAnnotationRow(db, annotationId)?.article_id !== articleId) return null
    if (comment.replyTo && readCommentRow(db, comment.replyTo)?.annotation_id !== annotationId) {
      throw new DesktopIpcError('COMMENT_PARENT_NOT_FOUND')
    }
    const stored = readCommentRow(db, comment.id)
    if (stored && stored.annotation_id !== annotationId) throw new DesktopIpcError('IPC_INVALID_ARGS')

    const write = stored ? updateThreadRow : insertThreadRow
    write(executor, 'comments', commentToRow(annotationId, comment, stored))
    trySyncStoredAnnotationMemoryEntries(db, articleId, annotationId)
    return finishThreadWrite(db, input, input.updatedAt ?? comment.createdAt)
  })
}

export function saveAnnotationColorRows(
  db: StoreDatabase,
  input: AnnotationColorInput,
): ArticleUpsertPatch | null {
  const executor = executorOf(db)
  return executor.transaction(() => {
    if (readAnnotationRow(db, input.annotationId)?.article_id !== input.articleId) return null
    // Without an author's colour beside it, the colour counts as chosen even when the two are equal.
    updateThreadRow(executor, 'annotations', {
      id: input.annotationId,
      color: input.color,
      user_annotation_color: null,
      agent_annotation_color: null,
      updated_at: input.updatedAt,
    })
    return finishThreadWrite(db, input, input.updatedAt)
  })
}

/** Refused with a conflict unless the writer has seen the stored distillation. */
export function saveAnnotationDistillationRows(
  db: StoreDatabase,
  input: AnnotationDistillationInput,
): ArticleUpsertPatch | null {
  const { articleId, annotationId, distillation, expectedDistillationUpdatedAt: expectedUpdatedAt } = input
  const updatedAt = input.updatedAt ?? distillation?.updatedAt ?? new Date().toISOString()
  const executor = executorOf(db)
  return executor.transaction(() => {
    const stored = readAnnotationRow(db, annotationId)
    if (stored?.article_id !== articleId) return null
    const storedUpdatedAt = stored.distillation_updated_at
    if (storedUpdatedAt !== expectedUpdatedAt) {
      const detail = { annotationId, expectedUpdatedAt, storedUpdatedAt }
      throw new DesktopIpcError('ANNOTATION_DISTILLATION_CONFLICT', undefined, { detail })
    }

    updateThreadRow(executor, 'annotations', {
      id: annotationId,
      ...distillationToRow(distillation, stored),
      updated_at: updatedAt,
    })
    if (!distillation)
      deleteRemovedAssetReviews(executor, { articleId, distillationAnnotationIds: [annotationId] })
    return finishThreadWrite(db, input, updatedAt)
  })
}

/** Every column of a thread is part of its source version: unqueued, its evidence would vanish from search. */
function finishThreadWrite(db: StoreDatabase, { articleId, annotationId }: AnnotationIds, updatedAt: string) {
  touchArticleRows(db, articleId, updatedAt)
  queueStoredAnnotationThreadProjection(executorOf(db), {
    articleId,
    annotationId,
    queuedAt: new Date().toISOString(),
  })
  return readArticleUpsertPatch(db, articleId)
}
