import type { SqliteExecutor } from '#main/db/executor.ts'
import type { AnnotationIds } from '#shared/annotations.ts'
import { queueReadingMemoryProjectionJob, type ReadingMemoryProjectionJob } from './projection-jobs.ts'
import { deletedAnnotationThreadSourceVersion } from './source-version.ts'
import {
  readStoredAnnotationThreadSources,
  readStoredArticleAnnotationThreadSources,
} from './thread-sources.ts'

// Whoever changes a thread queues it in the same transaction; the projection follows later.

type Target = Pick<ReadingMemoryProjectionJob, 'targetId' | 'articleId' | 'sourceVersion'>

let listener: (() => void) | undefined

/** Sets the one listener. It is called before the writer commits, so it may only note that there is work. */
export function onReadingMemoryProjectionJobsQueued(next: () => void): () => void {
  listener = next
  return () => {
    if (listener === next) listener = undefined
  }
}

/** For jobs that another thread may have queued, where nobody listens. */
export function announceProjectionJobs(): void {
  listener?.()
}

export function queueStoredAnnotationThreadProjection(
  executor: SqliteExecutor,
  { articleId, annotationId, queuedAt }: AnnotationIds & { queuedAt: string },
): void {
  const [source] = readStoredAnnotationThreadSources(executor, [annotationId])
  if (source?.articleId !== articleId) throw new Error('READING_MEMORY_PROJECTION_SOURCE_NOT_FOUND')
  queue(executor, 'upsert', [source], queuedAt)
}

export function queueStoredArticleAnnotationThreadProjections(
  executor: SqliteExecutor,
  { articleId, queuedAt }: { articleId: string; queuedAt: string },
): void {
  queue(executor, 'upsert', readStoredArticleAnnotationThreadSources(executor, articleId), queuedAt)
}

export function queueDeletedAnnotationThreadProjection(
  executor: SqliteExecutor,
  { articleId, annotationId, queuedAt }: AnnotationIds & { queuedAt: string },
): void {
  const sourceVersion = deletedAnnotationThreadSourceVersion(annotationId)
  queue(executor, 'delete', [{ targetId: annotationId, articleId, sourceVersion }], queuedAt)
}

function queue(
  executor: SqliteExecutor,
  operation: ReadingMemoryProjectionJob['operation'],
  targets: readonly Target[],
  queuedAt: string,
): void {
  for (const { targetId, articleId, sourceVersion } of targets) {
    const job = {
      targetType: 'annotation_thread',
      targetId,
      articleId,
      sourceVersion,
      operation,
      queuedAt,
    } as const
    queueReadingMemoryProjectionJob(executor, job)
  }
  if (targets.length > 0) listener?.()
}
