import { useEffect, useMemo, useState } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import type { RevealMatch } from '#renderer/reader/source.ts'
import type { ReaderSearchMatch } from './text-search.ts'

const noBoxes: readonly HighlightBox[] = []

export const searchMark = {
  annotationId: '__search__',
  contributorId: '__search__',
  color: 'var(--reader-search-highlight-active)',
}

/** Has the reader bring a match into view, and gives the boxes of the match revealed last. */
export function useSearchReveal(
  active: ReaderSearchMatch | null,
  reveal: RevealMatch,
): readonly HighlightBox[] {
  // A new object for each visit, by which a reader tells a return to a match from a new layout.
  const match = useMemo(() => active && { ...active }, [active])
  const [boxes, setBoxes] = useState(noBoxes)
  if (!match && boxes !== noBoxes) setBoxes(noBoxes)

  useEffect(() => {
    if (!match) return undefined
    let superseded = false
    function show(found: readonly HighlightBox[]) {
      if (!superseded) setBoxes(found.length > 0 ? found.map((box) => ({ ...box, ...searchMark })) : noBoxes)
    }
    Promise.try(reveal, match).then(show, (error: unknown) => {
      console.warn('[reader] search reveal failed', error)
      show(noBoxes)
    })
    return () => {
      superseded = true
    }
  }, [match, reveal])

  return boxes
}
