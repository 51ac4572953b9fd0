import { useEffect, useRef, useState } from 'react'
import type { ArticleTranslation, ArticleTranslationStatus } from '#shared/sources/translation.ts'

const translationSuccessFeedbackDurationMs = 2000
const none: ReadonlySet<string> = new Set()

/** Returns the blocks that were being translated in `before` and are ready in `after`. */
function finishedBlocks(before: ArticleTranslation | null, after: ArticleTranslation | null): string[] {
  const waiting = new Set(blocksWithStatus(before, 'translating'))
  return blocksWithStatus(after, 'ready').filter((blockId) => waiting.has(blockId))
}

function blocksWithStatus(translation: ArticleTranslation | null, status: ArticleTranslationStatus) {
  const segments = translation?.segments ?? []
  return segments.filter((segment) => segment.status === status).map((segment) => segment.sourceBlockId)
}

function removeEnded(endsByBlock: Map<string, number>) {
  for (const [blockId, end] of endsByBlock) if (end <= performance.now()) endsByBlock.delete(blockId)
}

/**
 * Returns the blocks that show a tick, because they were translated a moment ago. Empty while other blocks are still
 * being translated.
 */
export function useSuccessMarks(translation: ArticleTranslation | null): ReadonlySet<string> {
  const [marked, setMarked] = useState(none)
  const previousTranslation = useRef<ArticleTranslation>(null)
  const markEndsByBlock = useRef(new Map<string, number>())

  useEffect(() => {
    const markEnds = markEndsByBlock.current
    for (const blockId of finishedBlocks(previousTranslation.current, translation))
      markEnds.set(blockId, performance.now() + translationSuccessFeedbackDurationMs)
    previousTranslation.current = translation

    let timer: number | undefined
    function updateMarks() {
      removeEnded(markEnds)
      const showsMarks = translation?.status !== 'translating' && markEnds.size > 0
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
