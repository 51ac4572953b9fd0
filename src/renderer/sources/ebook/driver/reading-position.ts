import { readingProgressRatio } from '#renderer/common/reading-progress.ts'
import type { PlainPage } from '#renderer/sources/ebook/translation/plain-pages.ts'
import type { EbookView } from '#renderer/sources/ebook/view/ebook-view.ts'
import { clampRatio } from '#shared/clamp.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'

export function ebookReadingProgress(page: PlainPage, bookProgress: number): ArticleReadingProgress {
  const { sectionIndex, pageIndex, pageCount, textOffset } = page
  return {
    kind: 'chapter',
    chapterIndex: sectionIndex,
    chapterProgress: pageCount > 1 ? clampRatio(pageIndex / (pageCount - 1)) : 0,
    bookProgress,
    textOffset,
    updatedAt: new Date().toISOString(),
  }
}

/** False when there was nothing to restore. */
export async function restoreEbookReadingProgress(
  view: Pick<EbookView, 'goToSectionPosition' | 'goToTextOffset' | 'goToBookFraction'>,
  saved: ArticleReadingProgress | undefined,
): Promise<boolean> {
  const isAtSection =
    saved?.kind === 'chapter' &&
    (await (saved.textOffset === undefined
      ? view.goToSectionPosition(Math.max(0, saved.chapterIndex), clampRatio(saved.chapterProgress))
      : view.goToTextOffset(saved.chapterIndex, saved.textOffset)))
  const fraction = readingProgressRatio(saved)
  return isAtSection || (fraction > 0 && view.goToBookFraction(fraction))
}
