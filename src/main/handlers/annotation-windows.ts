import { lazy } from '#main/app/lazy.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { AnnotationWindows } from '#main/windows/annotation/annotation-windows.ts'
import type { AnnotationIds } from '#shared/annotations.ts'

const storeArticles = lazy(() => import('#main/store/store-articles.ts'))

export function registerAnnotationWindowIpc(
  { handleDesktopIpc }: DesktopIpcHandlerContext,
  windows: AnnotationWindows,
): void {
  handleDesktopIpc('annotation-discussion:open', async (sender, input) => {
    if (input.thoughtDraft) await withDatabaseLease(() => assertAnnotationExists(input))
    return windows.open('discussion', input, sender)
  })
  handleDesktopIpc('annotation-discussion:close-article', async (_sender, { articleId }) => ({
    closed: await windows.closeArticleDiscussions(articleId),
  }))
  handleDesktopIpc('annotation-discussion:consume-thought-draft', windows.consumeThoughtDraft)
  handleDesktopIpc('annotation-discussion:transition-response', windows.respondToTransition)

  handleDesktopIpc('annotation-sedimentation:open', (sender, input) =>
    windows.open('distillation', input, sender),
  )
  handleDesktopIpc('annotation-sedimentation:commit', (sender, event) =>
    windows.completeDistillation(event, sender),
  )
}

async function assertAnnotationExists({ articleId, annotationId }: AnnotationIds): Promise<void> {
  const article = await (await storeArticles()).readArticleForReading(articleId)
  if (!article?.annotations.some(({ id }) => id === annotationId))
    throw new Error('Reading source is unavailable')
}
