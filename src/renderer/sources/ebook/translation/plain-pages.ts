import { firstIndexWhere } from '#core/reader/bisect.ts'
import type { EbookPageInfo } from '#renderer/sources/ebook/view/book-positions.ts'
import type { SectionLayout } from '#renderer/sources/ebook/view/section-frame.ts'

// A chapter opens without its translation. So the reading position is kept in the pages that it has without.

const pageStarts = new WeakMap<Document, StaticRange[]>()

/** To be called before a section gets its first translation. */
export function rememberPlainPages(section: SectionLayout, pageCount: number): void {
  pageStarts.getOrInsertComputed(section.document, () =>
    Array.from({ length: pageCount }, (_, pageIndex) => section.placeAt(pageIndex)).flatMap((place) =>
      place ? new StaticRange(place) : [],
    ),
  )
}

export function forgetPlainPages(section: SectionLayout): void {
  pageStarts.delete(section.document)
}

/** The page on which `place` would stand without the translation. */
export function plainPageInfo(shown: EbookPageInfo, place: Range | null): EbookPageInfo {
  const page = place?.startContainer.ownerDocument
  const starts = page && pageStarts.get(page)
  if (!starts?.length || !place) return shown
  const caret = place.cloneRange()
  caret.collapse(true)
  const next = firstIndexWhere(
    starts,
    (start) => caret.comparePoint(start.startContainer, start.startOffset) > 0,
  )
  const isLast = shown.pageIndex > 0 && shown.pageIndex === shown.pageCount - 1
  return { ...shown, pageIndex: isLast ? starts.length - 1 : Math.max(0, next - 1), pageCount: starts.length }
}
