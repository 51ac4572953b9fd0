import type { ArticleStorePatch } from '#shared/library.ts'
import { oneAtATime } from '#shared/queues.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { isStoreLocked, type DesktopStoreAccess } from './store-access.ts'
import { applyArticleStorePatch } from './store-patches.ts'

export type CurrentArticleChange =
  | { type: 'update'; articleId: string; update: (article: Article) => Article }
  | { type: 'delete'; articleId: string }

/** Receives the changes to the article that is open in the reader; the desktop store holds only summaries. */
export interface CurrentArticleSink {
  isCurrent: (articleId: string) => boolean
  apply: (change: CurrentArticleChange) => void
}

export interface ArticleStoreProjection {
  patches: readonly ArticleStorePatch[]
  current?: CurrentArticleChange
}

export interface ArticleMutation<Result> {
  /** Committed before the request, and kept when it fails. */
  optimistic?: ArticleStoreProjection
  invoke: () => Promise<Result>
  reconcile: (result: Result) => ArticleStoreProjection
  /** Waits for the earlier mutations of this kind to settle. */
  serialize?: 'reading-progress'
}

export interface ArticleStore {
  /** False when nothing was committed because the store is not loaded or is locked. */
  commit: (projection: ArticleStoreProjection) => boolean
  registerCurrentArticleSink: (sink: CurrentArticleSink) => () => void
  runMutation: <Result>(mutation: ArticleMutation<Result>) => Promise<Result>
}

export function createArticleStore({ getStore, applyStore }: DesktopStoreAccess): ArticleStore {
  let sink: CurrentArticleSink | null = null
  const inTurn = oneAtATime()

  function commit({ patches, current }: ArticleStoreProjection) {
    const store = getStore()
    if (!store || isStoreLocked(store)) return false
    if (patches.length > 0) applyStore(patches.reduce(applyArticleStorePatch, store))
    if (current && (current.type === 'delete' || sink?.isCurrent(current.articleId))) sink?.apply(current)
    return true
  }

  async function run<Result>({ optimistic, invoke, reconcile }: ArticleMutation<Result>) {
    if (optimistic) commit(optimistic)
    const result = await invoke()
    commit(reconcile(result))
    return result
  }

  return {
    commit,
    registerCurrentArticleSink(next) {
      sink = next
      return () => {
        if (sink === next) sink = null
      }
    },
    runMutation: (mutation) => (mutation.serialize ? inTurn(() => run(mutation)) : run(mutation)),
  }
}

/** The projection of a patch as it came from the main process. */
export function articleStorePatchCommit(patch: ArticleStorePatch): ArticleStoreProjection {
  const patches = [patch]
  switch (patch.type) {
    case 'article-delete':
      return { patches, current: { type: 'delete', articleId: patch.articleId } }
    case 'article-reader-chat-state': {
      const { articleId, readerChatState, updatedAt } = patch
      const update = (article: Article) => ({ ...article, readerChatState, updatedAt })
      return { patches, current: { type: 'update', articleId, update } }
    }
    case 'article-upsert':
    case 'article-reading-progress':
      return { patches }
  }
}
