import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { useReader, useReaderState } from '#renderer/reader/reader-context.ts'
import type { ReaderSource, SourceText } from '#renderer/reader/source.ts'
import { createReaderSearch, type ReaderSearchResult } from './text-search.ts'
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
  const result = useMemo(() => find(matchedQuery), [find, matchedQuery])
  const isPreparing = query.trim() !== '' && (preparing || matchedQuery !== query)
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
