import type { WritableDatabase } from '#main/db/handle.ts'
import { annotationMemoryEntryId, commentMemoryEntryId } from '#core/reading-memory/entries.ts'
import { softDeleteReadingMemoryEntries } from '#main/store/reading-memory/entry-store.ts'
import { tryMemoryStep } from './annotation-memory.ts'

interface RemovedAssets {
  articleId: string
  annotationIds?: readonly string[]
  commentIds?: readonly string[]
  /** Annotations that stay but have no distillation. */
  distillationAnnotationIds?: readonly string[]
}

interface MemoryDeletion {
  articleId: string
  deletedAt: string
}

/** Deletes the reader's reviews of judgments that are gone, inside the caller's transaction. */
export function deleteRemovedAssetReviews(db: WritableDatabase, removed: RemovedAssets): void {
  const { articleId, annotationIds = [], commentIds = [], distillationAnnotationIds = [] } = removed
  const lists = [annotationIds, commentIds, distillationAnnotationIds]
  if (lists.every((ids) => ids.length === 0)) return
  db.run(
    `delete from reading_memory_reviews where article_id = ? and (
       annotation_id in (select value from json_each(?))
       or asset_type = 'comment' and asset_id in (select value from json_each(?))
       or asset_type = 'distillation' and annotation_id in (select value from json_each(?)))`,
    articleId,
    ...lists.map((ids) => JSON.stringify(ids)),
  )
}

/** Hides the mirrors of an annotation and of all comments it ever had from the agents; gives their number. */
export function trySoftDeleteAnnotationMemoryEntries(
  db: WritableDatabase,
  { articleId, annotationId, deletedAt }: MemoryDeletion & { annotationId: string },
): number {
  return tryMemoryStep(db, 'cleanup annotation memory mirror', { articleId, annotationId }, () => {
    const comments = db.all<{ id: string }>(
      `select source_comment_id as id from reading_memory_entries
       where article_id = ? and source_annotation_id = ? and source_comment_id is not null`,
      articleId,
      annotationId,
    )
    const entryIds = [
      annotationMemoryEntryId(annotationId),
      ...comments.map(({ id }) => commentMemoryEntryId(id)),
    ]
    return softDeleteReadingMemoryEntries(db, {
      articleId,
      entryIds,
      deletedAt,
      reason: 'annotation_deleted',
    })
  })
}

export function trySoftDeleteCommentMemoryEntries(
  db: WritableDatabase,
  { articleId, commentIds, deletedAt }: MemoryDeletion & { commentIds: readonly string[] },
): number {
  if (commentIds.length === 0) return 0
  return tryMemoryStep(db, 'cleanup comment memory mirror', { articleId, commentIds }, () =>
    softDeleteReadingMemoryEntries(db, {
      articleId,
      entryIds: commentIds.map(commentMemoryEntryId),
      deletedAt,
      reason: 'comment_deleted',
    }),
  )
}
