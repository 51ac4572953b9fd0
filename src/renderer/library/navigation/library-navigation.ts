import type { SoundEffectId } from '#renderer/app/kit/sounds.ts'
import type { CurrentArticleSink } from '#renderer/app/state/desktop/article-store.ts'
import { createLatest } from '#shared/latest.ts'
import type { Article, ArticleSummary } from '#shared/sources/article-types.ts'
import type { WeReadBookDetail } from '#shared/sources/weread.ts'
import { createDistillationSync } from './distillation-sync.ts'
import {
  articleHasReadableBody,
  articleUpdateCanReplace,
  libraryRoute,
  readingLibraryRoute,
  type ReadingLibraryRouteEvent,
  type ReadingLibraryRouteState,
} from './route.ts'

export interface LibraryNavigationPorts {
  readArticle: (articleId: string) => Promise<Article | null>
  /** What the window last heard of an article. */
  findSummary: (articleId: string) => ArticleSummary | undefined
  onReadFailed: () => void
  playSound: (id: SoundEffectId) => void
}

export type LibraryNavigation = ReturnType<typeof createLibraryNavigation>

/** The library's route, with the reads that fill it. A read that was overtaken changes nothing. */
export function createLibraryNavigation(ports: LibraryNavigationPorts) {
  const { readArticle, findSummary, onReadFailed, playSound } = ports
  const listeners = new Set<() => void>()
  let route: ReadingLibraryRouteState = libraryRoute
  let pendingLoad: { articleId?: string; bookId?: string } | null = null
  const refreshes = createLatest()

  const currentArticle = () => (route.type === 'article' ? route.article : null)
  const isCurrentArticle = (articleId: string) => currentArticle()?.id === articleId
  const distillations = createDistillationSync({ currentArticle, playSound, read, send })

  function send(event: ReadingLibraryRouteEvent) {
    const next = readingLibraryRoute(route, event)
    if (next === route) return
    const previousArticle = currentArticle()
    route = next
    distillations.onRouteChanged()
    if (currentArticle() !== previousArticle) void refreshArticle()
    for (const listener of listeners) listener()
  }

  function read(articleId: string) {
    return readArticle(articleId).catch((error: unknown) => {
      console.error('Could not read the article', error)
      return null
    })
  }

  /** Answers whether the article is now shown. */
  async function openArticle(
    item: Article | ArticleSummary | string,
    focusAnnotationId: string | null = null,
  ) {
    const load = { articleId: typeof item === 'string' ? item : item.id }
    pendingLoad = load
    const article =
      typeof item !== 'string' && articleHasReadableBody(item) ? item : await read(load.articleId)
    if (pendingLoad !== load) return false
    pendingLoad = null
    if (article) send({ type: 'show-article', article, focusAnnotationId })
    else onReadFailed()
    return article !== null
  }

  /** Shows the book that `readBook` answers, or the library when it is gone. Null also when overtaken. */
  async function openWeReadBook(bookId: string, readBook: () => Promise<WeReadBookDetail | null>) {
    const load = (pendingLoad = { bookId })
    const detail = await readBook()
    if (pendingLoad !== load) return null
    pendingLoad = null
    send(detail ? { type: 'show-weread', detail } : { type: 'return-to-library' })
    return detail
  }

  function returnToLibrary() {
    pendingLoad = null
    distillations.cancel()
    send({ type: 'return-to-library' })
  }

  function replaceArticle(article: Article) {
    send({ type: 'update-article', articleId: article.id, update: () => article })
  }

  /** Reads the open article again if it was changed elsewhere. */
  async function refreshArticle() {
    const isLatest = refreshes.begin()
    // This window's own change reaches the summary a moment before the open article: that is no reason to read.
    await Promise.resolve()
    const article = currentArticle()
    const summary = article && findSummary(article.id)
    if (!isLatest() || !summary || !articleUpdateCanReplace(article, summary)) return
    try {
      const stored = await readArticle(article.id)
      if (isLatest() && stored) distillations.acceptExternalArticle(stored)
    } catch (error) {
      console.error('Could not read the open article again', error)
      if (isLatest()) onReadFailed()
    }
  }

  const currentArticleSink: CurrentArticleSink = {
    isCurrent: isCurrentArticle,
    apply(change) {
      if (change.type === 'update') return send({ ...change, type: 'update-article' })
      if (pendingLoad?.articleId === change.articleId) pendingLoad = null
      if (isCurrentArticle(change.articleId)) send({ type: 'return-to-library' })
    },
  }

  return {
    getRoute: () => route,
    subscribeRoute: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    currentArticleSink,
    distillations,
    isCurrentArticle,
    openArticle,
    openWeReadBook,
    returnToLibrary,
    replaceArticle,
    refreshArticle,
    selectAnnotation: (annotationId: string | null) => send({ type: 'select-annotation', annotationId }),
    consumeArticleFocus() {
      const annotationId = route.type === 'article' ? route.focusAnnotationId : null
      send({ type: 'consume-article-focus' })
      distillations.onFocusedAnnotation(annotationId)
    },
  }
}
