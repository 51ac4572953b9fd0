import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { useReader, useReaderState } from '#renderer/reader/reader-context.ts'
import type { ReaderSource, SourceText } from '#renderer/reader/source.ts'
import { createReaderSearch, type ReaderSearcher, type ReaderSearchResult } from './text-search.ts'
import { useSearchReveal } from './use-search-reveal.ts'

export interface ReaderSearch extends ReaderSearchResult {
  activeMatchIndex: number
  /** Over the active match, once it is in view. */
  boxes: readonly HighlightBox[]
  preparing: boolean
  /** To where the search was opened, if the text has moved for it. */
  goBack: () => void
}

const TYPING_PAUSE_MS = 220
const SLICE_MS = 8
const IDLE_TIMEOUT_MS = 100
const nothingFound: ReaderSearchResult = { limited: false, matches: [] }

/** Whether a search can answer at once. From when it is wanted, a long text is prepared in idle moments. */
function usePrepared(search: ReaderSearcher, wanted: boolean): boolean {
  const [prepared, setPrepared] = useState<ReaderSearcher | null>(null)
  // A short text is ready before the next paint.
  useLayoutEffect(() => {
    if (!wanted) return undefined
    let idle = 0
    function work() {
      if (search.prepare(SLICE_MS)) setPrepared(() => search)
      else idle = requestIdleCallback(work, { timeout: IDLE_TIMEOUT_MS })
    }
    work()
    return () => cancelIdleCallback(idle)
  }, [search, wanted])
  return prepared === search
}

/** What the open search has found in the text. */
export function useReaderSearch(
  { marks, pattern, preparing = false, reveal, text }: SourceText,
  keepPlace: ReaderSource['keepPlace'],
): ReaderSearch {
  const reader = useReader()
  const { activeMatchIndex, leads, matchedQuery, open, query } = useReaderState(({ search }) => search)
  useEffect(() => {
    if (!query.trim()) return undefined
    const timer = setTimeout(() => reader.dispatchSearch({ type: 'queryMatched', query }), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [query, reader])

  const find = useMemo(() => createReaderSearch(text, pattern), [pattern, text])
  const prepared = usePrepared(find, open || matchedQuery !== '')
  const result = useMemo(() => (prepared ? find(matchedQuery) : nothingFound), [find, matchedQuery, prepared])
  const isPreparing = query.trim() !== '' && (preparing || !prepared || matchedQuery !== query)
  const active = result.matches[Math.min(activeMatchIndex, result.matches.length - 1)] ?? null
  const boxes = useSearchReveal(open && leads && !isPreparing ? active : null, reveal)
  const wayBack = useRef(() => {})
  const begin = useEffectEvent(() => {
    wayBack.current = keepPlace()
  })
  useLayoutEffect(() => {
    if (open) begin()
  }, [open])
  return {
    ...result,
    goBack: () => leads && wayBack.current(),
    activeMatchIndex,
    preparing: isPreparing,
    boxes: boxes.length > 0 ? (marks ?? boxes) : boxes,
  }
}
