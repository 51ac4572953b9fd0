import { useEffect, useRef } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { ArticleReadingProgress } from '#shared/sources/article-types.ts'
import { createReadingProgressSaver, type ReadingProgressSaver } from './progress-saver.ts'
import {
  shouldSaveSourceReadingProgress,
  type ShouldSaveProgress,
  type SourceReadingProgress,
} from './reading-progress.ts'

export interface ReadingProgressSaverInput {
  articleId: string
  debounceMs?: number
  /** The position that was stored when the reader opened. */
  initialProgress?: SourceReadingProgress | null
  onSaveArticleReadingProgress: (articleId: string, progress: ArticleReadingProgress) => Promise<unknown>
  shouldSave?: ShouldSaveProgress
}

/** Saves where the reader stands, at the latest when the reader or its window closes. */
export function useSourceReadingProgressSaver(input: ReadingProgressSaverInput) {
  const { articleId, debounceMs = 450, initialProgress } = input
  const onSave = useStableCallback(input.onSaveArticleReadingProgress)
  const shouldSave = useStableCallback(input.shouldSave ?? shouldSaveSourceReadingProgress)
  const saver = useRef<ReadingProgressSaver>(null)

  function currentSaver() {
    if (saver.current?.articleId !== articleId) {
      void saver.current?.flush()
      saver.current = createReadingProgressSaver({ articleId, initialProgress, onSave, shouldSave })
    }
    return saver.current
  }

  useEffect(() => {
    const flush = () => void saver.current?.flush()
    window.addEventListener('pagehide', flush)
    return () => {
      window.removeEventListener('pagehide', flush)
      flush()
    }
  }, [])

  return {
    saveNow: useStableCallback((progress: SourceReadingProgress) => currentSaver().saveNow(progress)),
    scheduleSave: useStableCallback((progress: SourceReadingProgress) =>
      currentSaver().scheduleSave(progress, debounceMs),
    ),
  }
}
