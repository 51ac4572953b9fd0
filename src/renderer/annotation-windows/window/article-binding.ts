import type { VarelithDesktopApi } from '#preload/desktop-api.ts'
import type { Annotation, AnnotationIds } from '#shared/annotations.ts'
import { createLatest } from '#shared/latest.ts'
import type { ArticleStorePatch, DesktopStore } from '#shared/library.ts'
import type { Article } from '#shared/sources/article-types.ts'

export interface AnnotationInArticle {
  /** A long book comes without its text. */
  article: Article
  annotation: Annotation
}

export interface ArticleReceivers {
  loaded: (found: AnnotationInArticle, store: DesktopStore) => void
  /** Only after `loaded`. */
  patched: (found: AnnotationInArticle) => void
  missing: () => void
  failed: (error: unknown) => void
}

export interface ArticleBridge {
  app: Pick<VarelithDesktopApi['app'], 'onReconnected'>
  article: Pick<VarelithDesktopApi['article'], 'getForReading' | 'onPatched'>
  store: Pick<VarelithDesktopApi['store'], 'getState'>
}

/** Loads the window's annotation, and reads it again whenever its article is changed elsewhere. */
export function bindAnnotationWindowArticle(
  bridge: ArticleBridge,
  { articleId, annotationId }: AnnotationIds,
  receivers: ArticleReceivers,
) {
  const reads = createLatest()
  let isReading = false
  let isLoaded = false
  let reread: { found: AnnotationInArticle | null } | undefined

  async function read(): Promise<AnnotationInArticle | null> {
    const article = await bridge.article.getForReading(articleId)
    const annotation = article?.annotations.find(({ id }) => id === annotationId)
    return article && annotation ? { article, annotation } : null
  }

  /** A read that was overtaken, or failed, changes nothing. */
  async function reload(): Promise<void> {
    const isLatest = reads.begin()
    isReading = true
    const found = await read().catch(() => undefined)
    if (!isLatest()) return
    isReading = false
    if (found === undefined) return
    reread = { found }
    if (!found) receivers.missing()
    else if (isLoaded) receivers.patched(found)
  }

  function onFirstLoad([first, store]: [AnnotationInArticle | null, DesktopStore]) {
    const found = reread ? reread.found : first
    isLoaded = true
    if (found) receivers.loaded(found, store)
    else receivers.missing()
  }

  if (articleId && annotationId) {
    bridge.article.onPatched((patch) => {
      if (changedArticleId(patch) === articleId) void reload()
    })
    bridge.app.onReconnected(() => void reload())
    Promise.all([read(), bridge.store.getState()]).then(onFirstLoad, receivers.failed)
  } else receivers.missing()

  return {
    /** Call after each save of this window: it hears no patch of its own, and a read under way may predate it. */
    noteOwnChange: () => {
      if (isReading) void reload()
    },
  }
}

function changedArticleId(patch: ArticleStorePatch): string | undefined {
  if (patch.type === 'article-reading-progress' || patch.type === 'article-reader-chat-state')
    return undefined
  return patch.type === 'article-upsert' ? patch.article.id : patch.articleId
}
