import type { ReadableDatabase } from '#main/db/connection.ts'
import { ebookArticleText } from '#core/ebook/book-text.ts'
import type { ReadingContextTextRange } from '#core/epub/text-ranges.ts'
import { readBookChapters, readBookIndex } from '#main/store/articles/book-reads.ts'
import type { ArticleTextSnapshot } from '#shared/agents/assistant-runtime-types.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'
import type { TextAnchor } from '#shared/text-anchor.ts'
import { visibleRanges } from './reading-context.ts'
import { resolveAnnotationReplyLinks } from './reply-links.ts'

// These run in the reading worker: a book's stored chapters and index take too long to parse for the event loop.

/** The text in which the book's index and anchors count, with a section for each chapter. */
export function readBookSnapshot(db: ReadableDatabase, articleId: string): ArticleTextSnapshot | undefined {
  const text = ebookArticleText(readBookChapters(db, articleId))
  const sections = (readBookIndex(db, articleId)?.chapters ?? []).map(
    ({ id, title, textStart, textEnd }) => ({
      id,
      title,
      start: textStart,
      end: textEnd,
    }),
  )
  return text.trim() ? { text, sections } : undefined
}

interface Book {
  articleId: string
  snapshot: ArticleTextSnapshot
  readingProgress: ArticleReadingProgress | undefined
}

export function readBookVisibleRanges(
  db: ReadableDatabase,
  book: Book,
  anchor: TextAnchor | undefined,
): ReadingContextTextRange[] | null {
  return visibleRanges(book.snapshot, anchor, { ...book, ebookIndex: readBookIndex(db, book.articleId) })
}

export function resolveBookReplyLinks(
  db: ReadableDatabase,
  book: Book,
  annotations: Annotation[],
): Annotation[] {
  return resolveAnnotationReplyLinks(annotations, book.snapshot, {
    ...book,
    ebookIndex: readBookIndex(db, book.articleId),
  })
}
