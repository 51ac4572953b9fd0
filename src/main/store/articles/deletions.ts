import { queueArticleSourceCleanup } from '#main/store/source-files/source-cleanup.ts'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import {
  queueDeletedAnnotationThreadProjection,
  queueStoredAnnotationThreadProjection,
} from '#main/store/reading-memory/projection-queue.ts'
import type { AnnotationIds, CommentIds } from '#shared/annotations.ts'
import {
  deleteRemovedAssetReviews,
  trySoftDeleteAnnotationMemoryEntries,
  trySoftDeleteCommentMemoryEntries,
} from './memory-lifecycle.ts'
import { readAnnotationRow, readThreadCommentRows } from './thread-reads.ts'

/** Notes, translations and all of the item's reading memory go with its row, by cascade and trigger. */
export function deleteArticleRowsWithMemoryLifecycle(
  db: StoreDatabase,
  articleId: string,
): { articleId: string } {
  const executor = executorOf(db)
  executor.transaction(() => {
    const item = executor.get<{ source_type: string }>(
      'select source_type from articles where id = ?',
      articleId,
    )
    queueArticleSourceCleanup(executor, articleId, item?.source_type)
    executor.run(`delete from collection_members where member_kind = 'article' and member_id = ?`, articleId)
    executor.run(`delete from library_pins where target_kind = 'article' and target_id = ?`, articleId)
    executor.run('delete from articles where id = ?', articleId)
  })
  return { articleId }
}

export function deleteAnnotationRowsWithMemoryLifecycle(
  db: StoreDatabase,
  { articleId, annotationId, deletedAt }: AnnotationIds & { deletedAt: string },
): { deletedAnnotationCount: number; deletedMemoryCount: number } {
  const executor = executorOf(db)
  return executor.transaction(() => {
    const { changes } = executor.run(
      'delete from annotations where article_id = ? and id = ?',
      articleId,
      annotationId,
    )
    if (changes === 0) return { deletedAnnotationCount: 0, deletedMemoryCount: 0 }
    deleteRemovedAssetReviews(executor, { articleId, annotationIds: [annotationId] })
    queueDeletedAnnotationThreadProjection(executor, { articleId, annotationId, queuedAt: deletedAt })
    const deletedMemoryCount = trySoftDeleteAnnotationMemoryEntries(db, {
      articleId,
      annotationId,
      deletedAt,
    })
    return { deletedAnnotationCount: changes, deletedMemoryCount }
  })
}

/** Deletes a comment with every reply below it. */
export function deleteCommentRowsWithMemoryLifecycle(
  db: StoreDatabase,
  { articleId, annotationId, commentId, deletedAt }: CommentIds & { deletedAt: string },
): { deletedCommentCount: number; deletedMemoryCount: number } {
  const executor = executorOf(db)
  return executor.transaction(() => {
    const isOwned = readAnnotationRow(db, annotationId)?.article_id === articleId
    const commentIds = isOwned ? deletedCommentThreadIds(db, annotationId, commentId) : []
    if (commentIds.length === 0) return { deletedCommentCount: 0, deletedMemoryCount: 0 }
    executor.run(
      'delete from comments where id in (select value from json_each(?))',
      JSON.stringify(commentIds),
    )
    deleteRemovedAssetReviews(executor, { articleId, commentIds })
    queueStoredAnnotationThreadProjection(executor, { articleId, annotationId, queuedAt: deletedAt })
    const deletedMemoryCount = trySoftDeleteCommentMemoryEntries(db, { articleId, commentIds, deletedAt })
    return { deletedCommentCount: commentIds.length, deletedMemoryCount }
  })
}

function deletedCommentThreadIds(db: StoreDatabase, annotationId: string, commentId: string): string[] {
  const comments = readThreadCommentRows(db, annotationId)
  if (!comments.some(({ id }) => id === commentId)) return []
  const replies = Map.groupBy(comments, (comment) => comment.reply_to)
  // The walk visits what it adds, and each id once, so a cycle of replies ends it.
  const ids = new Set([commentId])
  for (const id of ids) for (const reply of replies.get(id) ?? []) ids.add(reply.id)
  return [...ids].sort()
}
