import { logInfo } from '#main/app/logger.ts'
import type { AssistantSessions } from '#main/assistants/sessions/lifecycle.ts'
import { completeArticleSourceCleanup } from '#main/store/source-files/source-cleanup.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import { encodeBookAhead } from './encode-book.ts'
import { lazy } from '#main/app/lazy.ts'
import type { ArticleStorePatch } from '#shared/library.ts'
import type { ShellWindow } from '#shell/types.ts'

const storeArticles = lazy(() => import('#main/store/store-articles.ts'))
const webImages = lazy(() => import('#main/sources/web/web-images.ts'))

export function registerArticleIpc(
  { handleDesktopIpc, sendArticlePatched }: DesktopIpcHandlerContext,
  assistants: AssistantSessions,
): void {
  /** The other windows hear of the change; the sender gets it as its reply. */
  function publish<Patch extends ArticleStorePatch | null>(sender: ShellWindow, patch: Patch): Patch {
    if (patch) sendArticlePatched(sender, patch)
    return patch
  }

  handleDesktopIpc('article:get', async (_sender, id) => {
    const article = await assistants.withReplyLinks(await (await storeArticles()).readArticle(id))
    if (article) await encodeBookAhead(article)
    return article
  })
  handleDesktopIpc('article:get-for-reading', async (_sender, id) =>
    assistants.withReplyLinks(await (await storeArticles()).readArticleForReading(id)),
  )
  handleDesktopIpc('article:get-cover', async (_sender, id) => (await storeArticles()).readArticleCover(id))
  handleDesktopIpc('article:get-site-icon', async (_sender, id) =>
    (await storeArticles()).ensureArticleSiteIcon(id, async (url) =>
      (await webImages()).fetchFaviconDataUrl(url),
    ),
  )
  handleDesktopIpc('article:list-library', async (_sender, request) =>
    (await storeArticles()).listLibraryArticles(request),
  )
  handleDesktopIpc('article:stats-summaries', async () => (await storeArticles()).readArticleStatsSummaries())
  handleDesktopIpc('article:reading-activity', async () => (await storeArticles()).readReadingActivity())

  handleDesktopIpc('article:save-annotation', async (sender, input) =>
    publish(sender, (await storeArticles()).saveArticleAnnotation(input)),
  )
  handleDesktopIpc('article:save-annotation-color', async (sender, input) =>
    publish(sender, (await storeArticles()).saveArticleAnnotationColor(input)),
  )
  handleDesktopIpc('article:save-annotation-distillation', async (sender, input) => {
    const { annotationId, articleId, expectedDistillationUpdatedAt: expectedUpdatedAt, updatedAt } = input
    logInfo('annotation.distillation_write_requested', {
      annotationId,
      articleId,
      expectedUpdatedAt,
      updatedAt,
    })
    return publish(sender, (await storeArticles()).saveArticleAnnotationDistillation(input))
  })
  handleDesktopIpc('article:save-comment', async (sender, input) =>
    publish(sender, (await storeArticles()).saveArticleComment(input)),
  )
  handleDesktopIpc('article:delete-annotation', async (sender, ids) =>
    publish(sender, (await storeArticles()).deleteArticleAnnotation(ids)),
  )
  handleDesktopIpc('article:delete-comment', async (sender, ids) =>
    publish(sender, (await storeArticles()).deleteArticleComment(ids)),
  )

  handleDesktopIpc('article:update-metadata', async (sender, input) =>
    publish(sender, (await storeArticles()).updateArticleMetadata(input)),
  )
  handleDesktopIpc('article:reader-chat-state', async (sender, input) =>
    publish(sender, (await storeArticles()).saveArticleReaderChatState(input)),
  )
  handleDesktopIpc('article:reading-progress', async (sender, { articleId, progress }) => {
    const saved = (await storeArticles()).saveArticleReadingProgress(articleId, progress)
    publish(sender, { type: 'article-reading-progress', ...saved })
    return saved
  })
  handleDesktopIpc('article:delete', async (sender, id) => {
    const deleted = (await storeArticles()).deleteArticle(id)
    publish(sender, { type: 'article-delete', ...deleted })
    void completeArticleSourceCleanup(id)
    void assistants.removeArticle(id)
    return deleted
  })
}
