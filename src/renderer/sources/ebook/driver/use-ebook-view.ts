import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { ReaderArticleActions } from '#renderer/reader/bookcase-props.ts'
import { useSourceReadingProgressSaver } from '#renderer/reader/progress/use-source-reading-progress-saver.ts'
import type { PageSetup } from '#renderer/sources/ebook/view/paginator.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { createViewDriver } from './view-driver.ts'

export interface EbookViewInput {
  article: Article
  host: HTMLElement | null
  setup: PageSetup
  onBeforePageTurn: () => void
  onSaveArticleReadingProgress: ReaderArticleActions['saveArticleReadingProgress']
}

/** Keeps the book open in `host` for as long as the reader lives. */
export function useEbookView({ article, host, setup, ...input }: EbookViewInput) {
  const { scheduleSave } = useSourceReadingProgressSaver({
    articleId: article.id,
    initialProgress: article.readingProgress,
    onSaveArticleReadingProgress: input.onSaveArticleReadingProgress,
  })
  const latest = {
    savedProgress: useStableCallback(() => article.readingProgress),
    setup: useStableCallback(() => setup),
    onBeforePageTurn: useStableCallback(input.onBeforePageTurn),
  }
  const [driver] = useState(() =>
    createViewDriver({ articleId: article.id, onProgress: scheduleSave, ...latest }),
  )
  const [reloadVersion, setReloadVersion] = useState(0)

  useEffect(() => (host ? driver.open(host) : undefined), [driver, host, reloadVersion])
  useLayoutEffect(() => driver.configure(setup), [driver, setup])

  // React answers a store before the next paint, so a page and its highlights always appear together.
  const state = useSyncExternalStore(driver.subscribe, driver.getState)
  return {
    state,
    page: state.status === 'ready' ? state.page : null,
    tracer: driver.tracer,
    turn: driver.turn,
    reload: () => setReloadVersion((version) => version + 1),
  }
}
