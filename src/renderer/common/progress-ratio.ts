import { clampRatio } from '#shared/clamp.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'

/**
 * How much of an item has been read, from 0 to 1, as shown on its card and in its reader. Shelves filter and sort by
 * `articleReadingProgressSql` instead, which also counts the current page of a PDF file.
 */
export function readingProgressRatio(progress: ArticleReadingProgress | null | undefined): number {
  if (!progress) return 0
  switch (progress.kind) {
    case 'scroll':
      return clampRatio(progress.progress)
    case 'page':
      return progress.pageCount <= 1 ? 1 : clampRatio(progress.pageIndex / (progress.pageCount - 1))
    case 'chapter':
      return clampRatio(progress.bookProgress)
  }
}
