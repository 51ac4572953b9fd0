import { useEffect, useRef, useState } from 'react'
import type { ArticleTranslation } from '#shared/sources/translation.ts'

const translationSuccessFeedbackDurationMs = 2000
const none: ReadonlySet<string> = new Set()

/**
 * Returns the blocks that show a tick, because they were translated a moment ago. Empty while other blocks are still
 * being translated.
 */
export function useSuccessMarks(translation: ArticleTranslation | null): ReadonlySet<string> {
  const [marked, setMarked] = useState(none)
  const waiting = useRef(none)
  const markedUntil = useRef(new Map<string, number>())

  useEffect(() => {
    const { segments = [], status } = translation ?? {}
    const until = markedUntil.current
    for (const segment of segments) {
      if (segment.status === 'ready' && waiting.current.has(segment.sourceBlockId))
        until.set(segment.sourceBlockId, performance.now() + translationSuccessFeedbackDurationMs)
    }
    waiting.current = new Set(
      segments.filter((one) => one.status === 'translating').map((one) => one.sourceBlockId),
    )

    let timer: number | undefined
    function show() {
      for (const [blockId, end] of until) if (end <= performance.now()) until.delete(blockId)
      const shown = status !== 'translating' && until.size > 0
      setMarked(shown ? new Set(until.keys()) : none)
      if (shown) timer = window.setTimeout(show, Math.min(...until.values()) - performance.now())
    }
    show()
    return () => window.clearTimeout(timer)
  }, [translation])

  return marked
}
