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
  const translatingBlocks = useRef(none)
  const markEndsByBlock = useRef(new Map<string, number>())

  useEffect(() => {
    const { segments = [], status } = translation ?? {}
    const markEnds = markEndsByBlock.current
    for (const { sourceBlockId: blockId, status: blockStatus } of segments) {
      const isJustTranslated = blockStatus === 'ready' && translatingBlocks.current.has(blockId)
      if (isJustTranslated) markEnds.set(blockId, performance.now() + translationSuccessFeedbackDurationMs)
    }
    translatingBlocks.current = new Set(
      segments.filter((one) => one.status === 'translating').map((one) => one.sourceBlockId),
    )

    let timer: number | undefined
    function updateMarks() {
      for (const [blockId, end] of markEnds) if (end <= performance.now()) markEnds.delete(blockId)
      if (status === 'translating' || markEnds.size === 0) {
        setMarked(none)
        return
      }
      setMarked(new Set(markEnds.keys()))
      timer = window.setTimeout(updateMarks, Math.min(...markEnds.values()) - performance.now())
    }
    updateMarks()
    return () => window.clearTimeout(timer)
  }, [translation])

  return marked
}
