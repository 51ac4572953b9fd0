import type { BookSource, TocNode } from '#core/ebook/book-source.ts'
import type { BookOutline } from '#core/epub/packed-book.ts'
import { firstIndexWhere } from '#core/reader/bisect.ts'
import { activeTocIndexForOffset, type TocItem } from '#core/reader/toc.ts'
import type { EpubChapterIndex } from '#shared/sources/epub-index.ts'
import type { TextSpan } from '#shared/text-anchor.ts'
import type { ChapterMap } from './chapter-map.ts'

export interface EbookTocItem extends TocItem {
  href: string
  sectionIndex: number
}

const MAX_NUMBERING_LENGTH = 16

export function flattenEbookToc(
  nodes: TocNode[],
  depth = 1,
): { text: string; href: string; depth: number }[] {
  return nodes.flatMap(({ label, href, subitems }) => [
    ...(label && href ? [{ text: label, href, depth }] : []),
    ...flattenEbookToc(subitems, depth + 1),
  ])
}

const letters = (text: string) => text.replace(/[\s\p{P}]/gu, '').toLowerCase()

/** The stored text keeps no ids, so an entry inside a chapter is recognised by its heading. */
function headingStart(index: BookOutline, chapter: EpubChapterIndex, label: string, from: number) {
  const { paragraphs } = index.of(chapter)
  const wanted = letters(label)
  const unnumbered = (text: string) => text.replace(/^\d+/, '')
  let firstAlike: number | null = null
  for (let at = firstIndexWhere(paragraphs, ({ textStart }) => textStart >= from); wanted; at++) {
    const paragraph = paragraphs[at]
    if (paragraph?.chapterId !== chapter.id) break
    if (paragraph.textLength > label.length + MAX_NUMBERING_LENGTH) continue
    const heading = letters(paragraph.previewEnd)
    if (unnumbered(heading) === (unnumbered(wanted) || wanted)) return paragraph.textStart
    const isAlike =
      heading.endsWith(wanted) || (wanted.endsWith(heading) && 2 * heading.length > wanted.length)
    if (isAlike) firstAlike ??= paragraph.textStart
  }
  return firstAlike
}

/** The table of contents with the span of the book text that each entry stands for, its sub-entries included. */
export function ebookTocItemsForReader(
  book: Pick<BookSource, 'toc' | 'locate'>,
  chapters: ChapterMap,
  index: BookOutline | undefined,
): EbookTocItem[] {
  const textLength = index?.textLength ?? 0
  const reached = new Map<EpubChapterIndex, number>()
  const entries = flattenEbookToc(book.toc).map((entry, position) => {
    const { index: sectionIndex = 0, fragment } = book.locate(entry.href) ?? {}
    const chapter = chapters.chapterOf(sectionIndex)
    const from = chapter && reached.get(chapter)
    const heading =
      index && chapter && fragment && headingStart(index, chapter, entry.text, from ?? chapter.textStart)
    const start = heading || (from ?? chapters.textStartOf(sectionIndex))
    if (chapter) reached.set(chapter, start)
    return { ...entry, index: position, sectionIndex, start }
  })

  return entries.map((entry, position) => {
    const follows = (other = entry) =>
      other.depth <= entry.depth && (other.start > entry.start || other.sectionIndex > entry.sectionIndex)
    let next = position + 1
    while (next < entries.length && !follows(entries[next])) next++
    return { ...entry, end: Math.max(entry.start, entries[next]?.start ?? textLength) }
  })
}

/** The entry that begins on a page, else the one under which it stands. A section without text has no span. */
export function activeEbookTocIndex(items: EbookTocItem[], sectionIndex: number, page: TextSpan | null) {
  const reached = items.filter((item) => item.sectionIndex <= sectionIndex)
  if (!page) return reached.at(-1)?.index ?? null
  const beginning = reached.find(
    (item) => item.sectionIndex === sectionIndex && item.start >= page.start && item.start < page.end,
  )
  return beginning?.index ?? activeTocIndexForOffset(reached, page.start)
}
