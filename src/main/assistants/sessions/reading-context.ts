import {
  prepareEpubBookIndex,
  type EpubLocation,
  type PreparedEpubBookIndex,
} from '#core/epub/prepared-index.ts'
import { mergeReadingContextTextRanges, type ReadingContextTextRange } from '#core/epub/text-ranges.ts'
import type { ArticleTextSnapshot } from '#shared/agents/assistant-runtime-types.ts'
import { clamp } from '#shared/clamp.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'
import type { EpubBookIndex } from '#shared/sources/epub-index.ts'
import type { TextAnchor } from '#shared/text-anchor.ts'
import {
  scopeTextRanges,
  selectionThreadSpoilerPolicy,
  type ReaderProgress,
  type SpoilerPolicy,
} from './spoiler-policy.ts'

/**
 * What an agent may read without spoiling a book: up to the end of the highlight's chapter or, without a
 * highlight, up to the reading position. Null means no limit; an empty list means nothing.
 */
export function visibleRanges(
  snapshot: ArticleTextSnapshot | undefined,
  anchor: TextAnchor | undefined,
  { ebookIndex, readingProgress }: { ebookIndex?: EpubBookIndex; readingProgress?: ArticleReadingProgress },
): ReadingContextTextRange[] | null {
  if (!ebookIndex || !snapshot) return null
  const index = prepareEpubBookIndex(ebookIndex)
  return epubReadableTextRanges(index, {
    articleText: snapshot.text,
    targetAnchor: anchor,
    readerProgress: anchor
      ? highlightChapterProgress(index, snapshot.text, anchor)
      : readerProgress(index, readingProgress),
    spoilerPolicy: selectionThreadSpoilerPolicy,
  })
}

export function epubReadableTextRanges(
  index: PreparedEpubBookIndex,
  input: {
    articleText: string
    targetAnchor?: TextAnchor
    readerProgress?: ReaderProgress
    spoilerPolicy: SpoilerPolicy
  },
): ReadingContextTextRange[] {
  const target = resolveTargetRange(index, input.articleText, input.targetAnchor)
  const progress = input.readerProgress ?? inferReaderProgress(index, input.articleText, input.targetAnchor)
  return mergeReadingContextTextRanges(scopeTextRanges(index, progress, target, input.spoilerPolicy))
}

function resolveTargetRange(
  index: PreparedEpubBookIndex,
  text: string,
  anchor?: TextAnchor,
): ReadingContextTextRange | null {
  if (!anchor) return null
  const location = index.locateAnchor(text, anchor)
  if (location) return { textStart: location.textStart, textEnd: location.textEnd }
  if (!Number.isInteger(anchor.start) || !Number.isInteger(anchor.end)) return null
  const inText = (offset: number) => clamp(offset, 0, text.length)
  return { textStart: inText(anchor.start), textEnd: inText(anchor.end) }
}

function inferReaderProgress(
  index: PreparedEpubBookIndex,
  text: string,
  anchor?: TextAnchor,
): ReaderProgress | undefined {
  const location = anchor && index.locateAnchor(text, anchor)
  return location
    ? { ...progressFromLocation(index, location, location.textEnd), currentSegmentId: location.segment.id }
    : undefined
}

function highlightChapterProgress(
  index: PreparedEpubBookIndex,
  text: string,
  anchor: TextAnchor,
): ReaderProgress | undefined {
  const location = index.locateAnchor(text, anchor)
  return location ? progressFromLocation(index, location, location.chapter.textEnd) : undefined
}

function readerProgress(
  index: PreparedEpubBookIndex,
  stored?: ArticleReadingProgress,
): ReaderProgress | undefined {
  if (stored?.kind !== 'chapter') return undefined
  // The reader counts every section of the book, the index only those with text.
  const chapter = index.chapters().findLast((entry) => sectionIndexOf(entry) <= stored.chapterIndex)
  if (!chapter) return undefined
  const share = sectionIndexOf(chapter) === stored.chapterIndex ? stored.chapterProgress : 1
  const readUntil = chapter.textStart + Math.round(share * chapter.textLength)
  return {
    ...progressFromLocation(index, { chapter }, readUntil),
    currentSegmentId: index.locateOffset(readUntil)?.segment.id,
  }
}

function sectionIndexOf({ id, indexInBook }: EpubLocation['chapter']): number {
  const position = /^chapter-(\d+)$/.exec(id)?.[1]
  return position ? Number(position) - 1 : indexInBook
}

function progressFromLocation(
  index: PreparedEpubBookIndex,
  { chapter }: Pick<EpubLocation, 'chapter'>,
  readUntilTextOffset: number,
): ReaderProgress {
  return { currentChapterId: chapter.id, readChapterIds: index.chaptersBefore(chapter), readUntilTextOffset }
}
