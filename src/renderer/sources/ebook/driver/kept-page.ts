import type { ReaderPlace } from '#renderer/reader/passages/way-back-state.ts'
import { sectionTextOf } from '#renderer/sources/ebook/anchoring/section-text.ts'
import { placeAtTextOffset } from '#renderer/sources/ebook/translation/plain-pages.ts'
import type { EbookPageInfo } from '#renderer/sources/ebook/view/book-positions.ts'
import type { EbookView } from '#renderer/sources/ebook/view/ebook-view.ts'

/** The page on show, which is found again by its words however the book is laid out by then. */
export function keepPage({ goToPage, paginator }: EbookView): ReaderPlace | null {
  const kept = paginator.currentPageInfo()
  const [section] = paginator.laidOutSections()
  if (!kept || !section) return null
  const place = paginator.place()
  // It may be on the second of two facing pages, each of which is a whole section.
  const isHere = place !== null && section.document.contains(place.startContainer)
  const offset = isHere
    ? sectionTextOf(section.document).offsetAt(place.startContainer, place.startOffset)
    : 0
  const words = placeAtTextOffset(section.document, offset)
  // The words after a picture may stand on the next page, which is still the nearest when the pages are others.
  const hasWords = words !== null && section.pageOf(words) === kept.pageIndex
  const wordsIn = (page: Document, pageCount: number) =>
    hasWords || pageCount !== kept.pageCount ? placeAtTextOffset(page, offset) : null

  return {
    screensOn() {
      const shown = paginator.currentPageInfo()
      const sections = paginator.laidOutSections()
      const [now] = sections
      if (!shown || !now) return Infinity
      if (shown.sectionIndex === kept.sectionIndex) {
        const range = wordsIn(now.document, shown.pageCount)
        return shown.pageIndex - ((range && now.pageOf(range)) ?? kept.pageIndex)
      }
      const isLater = shown.sectionIndex > kept.sectionIndex
      const pages = isLater ? pagesBetween(kept, shown) : -pagesBetween(shown, kept)
      // Fixed pages may face each other.
      return Math.ceil(pages / sections.length)
    },
    goBack: () =>
      void goToPage(
        kept.sectionIndex,
        ({ document, pageCount }) => wordsIn(document, pageCount) ?? kept.pageIndex,
      ),
  }
}

/** From one section to a later one. Each in between has a page at least. */
function pagesBetween(a: EbookPageInfo, b: EbookPageInfo): number {
  return a.pageCount - a.pageIndex + (b.sectionIndex - a.sectionIndex - 1) + b.pageIndex
}
