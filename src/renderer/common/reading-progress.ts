import { clampRatio } from '#shared/clamp.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'

/**
 * How much of an item has been read, from 0 to 1, as its card and its reader show it. A book whose saved place is gone
 * reopens by it. Shelves filter and sort by `articleReadingProgressSql`.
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
