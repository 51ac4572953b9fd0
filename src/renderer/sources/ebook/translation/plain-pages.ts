import { firstIndexWhere } from '#core/reader/bisect.ts'
import { sectionTextOf } from '#renderer/sources/ebook/anchoring/section-text.ts'
import type { EbookPageInfo } from '#renderer/sources/ebook/view/book-positions.ts'
import type { SectionLayout } from '#renderer/sources/ebook/view/section-frame.ts'

// A chapter opens without its translation. So the reading position and the page's number are kept in the pages
// that it has without.

export interface PlainPage extends EbookPageInfo {
  /** Only with a translation, which spreads one such page over several: where the shown one begins in the text. */
  textOffset?: number
}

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

export function isTranslated(section: SectionLayout): boolean {
  return pageStarts.has(section.document)
}

/** The page on which `place` would stand without the translation. There is no place after the last of the text. */
export function plainPageInfo(section: SectionLayout, shown: EbookPageInfo, place: Range | null): PlainPage {
  const starts = pageStarts.get(section.document)
  if (!starts?.length) return shown
  const source = sectionTextOf(section.document)
  const last = {
    ...shown,
    pageIndex: starts.length - 1,
    pageCount: starts.length,
    textOffset: source.text.length,
  }
  if (!place) return last
  const textOffset = source.offsetAt(place.startContainer, place.startOffset)
  // The end has been read, yet the page may be divided again: it is found by its beginning.
  if (shown.pageIndex > 0 && shown.pageIndex === shown.pageCount - 1) return { ...last, textOffset }
  const caret = place.cloneRange()
  caret.collapse(true)
  const next = firstIndexWhere(
    starts,
    (start) => caret.comparePoint(start.startContainer, start.startOffset) > 0,
  )
  return {
    ...last,
    pageIndex: Math.max(0, next - 1),
    textOffset,
  }
}

/** The first character from a `textOffset` on; null after the last. */
export function placeAtTextOffset(page: Document, textOffset: number): Range | null {
  const source = sectionTextOf(page)
  const start = source.trim({ start: textOffset, end: source.text.length })?.start
  return start === undefined ? null : source.range({ start, end: start + 1 })
}
