import { readingProgressRatio } from '#renderer/common/reading-progress.ts'
import type { EbookPageInfo } from '#renderer/sources/ebook/view/book-positions.ts'
import type { EbookView } from '#renderer/sources/ebook/view/ebook-view.ts'
import { clampRatio } from '#shared/clamp.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'

export function ebookReadingProgress(pageInfo: EbookPageInfo, bookProgress: number): ArticleReadingProgress {
  const { sectionIndex, pageIndex, pageCount } = pageInfo
  return {
    kind: 'chapter',
    chapterIndex: sectionIndex,
    chapterProgress: pageCount > 1 ? clampRatio(pageIndex / (pageCount - 1)) : 0,
    bookProgress,
    updatedAt: new Date().toISOString(),
  }
}

/** False when there was nothing to restore. */
export async function restoreEbookReadingProgress(
  view: Pick<EbookView, 'goToSectionPosition' | 'goToBookFraction'>,
  saved: ArticleReadingProgress | undefined,
): Promise<boolean> {
  const isAtSection =
    saved?.kind === 'chapter' &&
    (await view.goToSectionPosition(Math.max(0, saved.chapterIndex), clampRatio(saved.chapterProgress)))
  const fraction = readingProgressRatio(saved)
  return isAtSection || (fraction > 0 && view.goToBookFraction(fraction))
}
