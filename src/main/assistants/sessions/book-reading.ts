import { ebookArticleText } from '#core/ebook/book-text.ts'
import type { ReadingContextTextRange } from '#core/epub/text-ranges.ts'
import type { StoreDatabase } from '#main/db/connection.ts'
import { readBookChapterRows, readBookIndexRows } from '#main/store/articles/book-reads.ts'
import type { ArticleTextSnapshot } from '#shared/agents/assistant-runtime-types.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'
import type { TextAnchor } from '#shared/text-anchor.ts'
import { visibleRanges } from './reading-context.ts'
import { resolveAnnotationReplyLinks } from './reply-links.ts'

// These run in the reading worker: a book's stored chapters and index take too long to parse for the event loop.

/** The text in which the book's index and anchors count, with a section for each chapter. */
export function readBookSnapshot(db: StoreDatabase, articleId: string): ArticleTextSnapshot | undefined {
  const text = ebookArticleText(readBookChapterRows(db, articleId))
  const sections = (readBookIndexRows(db, articleId)?.chapters ?? []).map(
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
  db: StoreDatabase,
  book: Book,
  anchor: TextAnchor | undefined,
): ReadingContextTextRange[] | null {
  return visibleRanges(book.snapshot, anchor, { ...book, ebookIndex: readBookIndexRows(db, book.articleId) })
}

export function resolveBookReplyLinks(
  db: StoreDatabase,
  book: Book,
  annotations: Annotation[],
): Annotation[] {
  return resolveAnnotationReplyLinks(annotations, book.snapshot, {
    ...book,
    ebookIndex: readBookIndexRows(db, book.articleId),
  })
}
