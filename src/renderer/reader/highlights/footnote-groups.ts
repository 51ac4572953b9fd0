import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { annotationHasPublishedDistillation } from '#core/reader/article-counts.ts'
import type { Annotation } from '#shared/annotations.ts'
import { isPdfTextAnchor } from '#shared/text-anchor.ts'

export interface FootnoteEntry {
  annotationId: string
  ordinal: number
  distilled: boolean
}

/** The numbers of the highlights that end at one place. */
export interface FootnoteGroup {
  key: string
  left: number
  top: number
  entries: FootnoteEntry[]
  /** Stand behind one "+N" mark. */
  hidden: FootnoteEntry[]
}

const maxEntriesWithoutOverflow = 3
const entriesBeforeOverflow = 2

export function annotationOrdinalsById(annotations: readonly { id: string }[]): Map<string, number> {
  const ordinals = new Map<string, number>()
  for (const [index, { id }] of annotations.entries()) if (!ordinals.has(id)) ordinals.set(id, index + 1)
  return ordinals
}

/** Groups without a box on the canvas are left out. */
export function buildFootnoteGroups(
  annotations: readonly Annotation[],
  ordinals: ReadonlyMap<string, number>,
  boxes: readonly HighlightBox[],
): FootnoteGroup[] {
  const endBoxes = highlightEndBoxes(boxes)
  return [...Map.groupBy(annotations, endKey)].flatMap(([key, members]) => {
    const all = members
      .flatMap((annotation) => {
        const ordinal = ordinals.get(annotation.id)
        const distilled = annotationHasPublishedDistillation(annotation)
        return ordinal ? { annotationId: annotation.id, ordinal, distilled } : []
      })
      .sort((a, b) => a.ordinal - b.ordinal)
    const end = all.map(({ annotationId }) => endBoxes.get(annotationId)).find(Boolean)
    if (!end) return []
    const shown = all.length > maxEntriesWithoutOverflow ? entriesBeforeOverflow : all.length
    return {
      key,
      left: end.left + end.width,
      top: end.top,
      entries: all.slice(0, shown),
      hidden: all.slice(shown),
    }
  })
}

function endKey({ anchor }: Annotation): string {
  // The offsets of a PDF file start anew on every page.
  const page = isPdfTextAnchor(anchor) ? anchor.pageIndex : ''
  return [page, anchor.chapterId, anchor.segmentId, anchor.end].join(':')
}

function highlightEndBoxes(boxes: readonly HighlightBox[]): Map<string, HighlightBox> {
  const ends = new Map<string, HighlightBox>()
  for (const box of boxes) {
    const end = ends.get(box.annotationId)
    if (!end || (box.top - end.top || box.left + box.width - end.left - end.width) > 0)
      ends.set(box.annotationId, box)
  }
  return ends
}
