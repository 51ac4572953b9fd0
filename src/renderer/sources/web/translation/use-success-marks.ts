import { useEffect, useRef, useState } from 'react'
import type { ArticleTranslation, ArticleTranslationStatus } from '#shared/sources/translation.ts'

const translationSuccessFeedbackDurationMs = 2000
const none: ReadonlySet<string> = new Set()

function removeEnded(endsByBlock: Map<string, number>) {
  for (const [blockId, end] of endsByBlock) if (end <= performance.now()) endsByBlock.delete(blockId)
}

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
    const blocksThatAre = (wanted: ArticleTranslationStatus) =>
      segments.filter((segment) => segment.status === wanted).map((segment) => segment.sourceBlockId)
    const markEnds = markEndsByBlock.current
    const justTranslated = blocksThatAre('ready').filter((blockId) => translatingBlocks.current.has(blockId))
    for (const blockId of justTranslated) {
      markEnds.set(blockId, performance.now() + translationSuccessFeedbackDurationMs)
    }
    translatingBlocks.current = new Set(blocksThatAre('translating'))

    let timer: number | undefined
    function updateMarks() {
      removeEnded(markEnds)
      const showsMarks = status !== 'translating' && markEnds.size > 0
      setMarked(showsMarks ? new Set(markEnds.keys()) : none)
      if (!showsMarks) return
      const firstEnd = Math.min(...markEnds.values())
      timer = window.setTimeout(updateMarks, firstEnd - performance.now())
    }
    updateMarks()
    return () => window.clearTimeout(timer)
  }, [translation])

  return marked
}
