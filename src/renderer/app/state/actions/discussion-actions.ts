import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import type { WindowRect } from '#shared/annotation-windows.ts'

/** Also brings back a window that is open already. Nobody waits for it; a failure gets no notice. */
export function openArticleDiscussion(
  articleId: string,
  annotationId: string,
  sourceRect?: WindowRect,
): void {
  getDesktopApi()
    .annotations.discussion.open({ articleId, annotationId, sourceRect })
    .catch((error: unknown) => console.warn('Could not open the discussion window', error))
}

/** Refused while the application is locked, which has closed them all. */
export function closeArticleDiscussions(articleId: string): void {
  getDesktopApi()
    .annotations.discussion.closeArticle({ articleId })
    .catch(() => {})
}
