import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { useReader, useReaderState } from '#renderer/reader/reader-context.ts'
import type { SourceText } from '#renderer/reader/source.ts'
import { searchText, type ReaderSearchResult, type ReaderSearchRun } from './text-search.ts'
import { searchMark, useReveal } from './use-reveal.ts'

export interface ReaderSearch extends ReaderSearchResult {
  activeMatchIndex: number
  /** Over the active match, once it is in view. */
  boxes: readonly HighlightBox[]
  preparing: boolean
}

const TYPING_PAUSE_MS = 220
const SLICE_MS = 12
const nothingFound: ReaderSearchResult = { limited: false, matches: [] }

/** The search's result, or null until it is there. A long text is searched in slices, between which the window works on. */
function useSearchRun(run: ReaderSearchRun): ReaderSearchResult | null {
  const [found, setFound] = useState<{ by: ReaderSearchRun; result: ReaderSearchResult }>()
  // A short text is searched before the next paint.
  useLayoutEffect(() => {
    let timer = 0
    function work() {
      const result = run(SLICE_MS)
      if (result) setFound({ by: run, result })
      else timer = window.setTimeout(work)
    }
    work()
    return () => clearTimeout(timer)
  }, [run])
  return found?.by === run ? found.result : null
}

/** What the open search has found in the text. */
export function useReaderSearch({
  marks,
  pattern,
  preparing = false,
  reveal,
  text,
}: SourceText): ReaderSearch {
  const reader = useReader()
  const { activeMatchIndex, leads, matchedQuery, open, query } = useReaderState(({ search }) => search)
  useEffect(() => {
    if (!query.trim()) return undefined
    const timer = setTimeout(() => reader.dispatchSearch({ type: 'queryMatched', query }), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [query, reader])

  const run = useMemo(() => searchText(text, matchedQuery, pattern), [matchedQuery, pattern, text])
  const found = useSearchRun(run)
  const result = found ?? nothingFound
  const isPreparing = query.trim() !== '' && (preparing || !found || matchedQuery !== query)
  const isLeading = open && leads && !isPreparing
  const active = isLeading && result.matches[Math.min(activeMatchIndex, result.matches.length - 1)]
  // A new object for each visit, by which a reader tells a return to a match from a new layout.
  const match = useMemo(() => (active ? { ...active } : null), [active])
  const { boxes } = useReveal(match, reveal, searchMark)
  return {
    ...result,
    activeMatchIndex,
    preparing: isPreparing,
    boxes: boxes.length > 0 ? (marks ?? boxes) : boxes,
  }
}
