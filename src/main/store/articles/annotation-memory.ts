import type { WritableDatabase } from '#main/db/handle.ts'
import { readingMemoryEntriesFromAnnotationThread } from '#core/reading-memory/entries.ts'
import { readArticleAnnotation, readArticleAnnotations } from './thread-reads.ts'
import { upsertReadingMemoryEntries } from '#main/store/reading-memory/entry-store.ts'
import type { Annotation } from '#shared/annotations.ts'
import { errorCode } from '#shared/runtime-guards.ts'
import { measureStoreRead, type StoreReadProfile } from '#main/db/read-profile.ts'

interface AnnotatedArticle {
  id: string
  annotations: readonly Annotation[]
}

const backfillVersion = 'annotation-memory-v1'

/**
 * Runs a step on the mirror of the notes that agents search, and gives the number of entries it touched. The
 * mirror must not stand between a reader and a note, so a failure is a warning and counts as 0; only a failure
 * of the disk also fails the write that the step is part of.
 */
export function tryMemoryStep(
  db: WritableDatabase,
  name: string,
  details: object,
  step: () => number,
): number {
  const isPartOfWrite = db.isInTransaction
  try {
    return step()
  } catch (error) {
    const endsWrite = !db.isInTransaction || errorCode(error) === 'SQLITE_FULL'
    if (isPartOfWrite && endsWrite) throw error
    console.warn(`[reading-memory] ${name} failed`, { ...details, error })
    return 0
  }
}

export function trySyncArticleAnnotationMemoryEntries(
  db: WritableDatabase,
  article: AnnotatedArticle,
): number {
  return tryMemoryStep(db, 'sync annotation memory entries', { articleId: article.id }, () =>
    mirror(db, article),
  )
}

export function trySyncStoredAnnotationMemoryEntries(
  db: WritableDatabase,
  articleId: string,
  annotationId: string,
): void {
  tryMemoryStep(db, 'sync annotation memory entries', { articleId, annotationId }, () => {
    const annotation = readArticleAnnotation(db, articleId, annotationId)
    return annotation ? mirror(db, { id: articleId, annotations: [annotation] }) : 0
  })
}

/** Mirrors the notes of an item that was just read. */
export function backfillArticleAnnotationMemory(db: WritableDatabase, article: AnnotatedArticle): void {
  tryMemoryStep(db, 'backfill article annotation memory entries', { articleId: article.id }, () =>
    mirror(db, article),
  )
}

/** Mirrors the notes of a library that predates the mirror. PDF items are mirrored whenever they are read. */
export function backfillAnnotationMemoryOnce(db: WritableDatabase, profile?: StoreReadProfile): void {
  if (db.get('select 1 from app_settings where annotation_memory_backfill_version = ?', backfillVersion))
    return
  measureStoreRead(profile, 'backfill_annotation_memory', () =>
    tryMemoryStep(db, 'backfill annotation memory entries', {}, () => {
      const items = db.all<{ id: string }>(
        `select id from articles
         where source_type <> 'pdf' and exists (select 1 from annotations where article_id = articles.id)`,
      )
      let count = 0
      for (const { id } of items) count += mirror(db, { id, annotations: readArticleAnnotations(db, id) })
      db.run('update app_settings set annotation_memory_backfill_version = ?', backfillVersion)
      return count
    }),
  )
}

function mirror(db: WritableDatabase, { id: articleId, annotations }: AnnotatedArticle): number {
  // One entry without a time would fail the whole batch, and keep its neighbours from the agents.
  const entries = annotations
    .flatMap((annotation) => readingMemoryEntriesFromAnnotationThread({ articleId, annotation }))
    .filter(({ createdAt }) => createdAt)
  upsertReadingMemoryEntries(entries, db)
  return entries.length
}
