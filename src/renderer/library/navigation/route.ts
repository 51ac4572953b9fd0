import { articleCounts } from '#core/reader/article-counts.ts'
import type { Article, ArticleSummary } from '#shared/sources/article-types.ts'
import type { WeReadBookDetail } from '#shared/sources/weread.ts'

export interface ArticleRoute {
  type: 'article'
  article: Article
  /** The annotation whose card is open in the reader. */
  selectedAnnotationId: string | null
  /** An annotation that the reader is to bring into view once. */
  focusAnnotationId: string | null
}

export type ReadingLibraryRouteState =
  | { type: 'library' }
  | { type: 'weread'; detail: WeReadBookDetail }
  | ArticleRoute

export type ReadingLibraryRouteEvent =
  | { type: 'return-to-library' }
  | { type: 'show-article'; article: Article; focusAnnotationId: string | null }
  | { type: 'show-weread'; detail: WeReadBookDetail }
  | { type: 'select-annotation'; annotationId: string | null }
  | { type: 'consume-article-focus' }
  | { type: 'update-article'; articleId: string; update: (article: Article) => Article }

export const libraryRoute = { type: 'library' } as const

/** Answers the very same route when the event changes nothing. */
export function readingLibraryRoute(
  route: ReadingLibraryRouteState,
  event: ReadingLibraryRouteEvent,
): ReadingLibraryRouteState {
  if (event.type === 'show-article') {
    const { article, focusAnnotationId } = event
    return { type: 'article', article, focusAnnotationId, selectedAnnotationId: focusAnnotationId }
  }
  if (event.type === 'show-weread') return { type: 'weread', detail: event.detail }
  if (event.type === 'return-to-library') return libraryRoute
  if (route.type !== 'article') return route

  switch (event.type) {
    case 'select-annotation':
      return { ...route, selectedAnnotationId: event.annotationId }
    case 'consume-article-focus':
      return { ...route, focusAnnotationId: null }
    case 'update-article':
      return route.article.id === event.articleId ? { ...route, article: event.update(route.article) } : route
  }
}

/** Whether a record can be shown as it is, without reading it from the store. */
export function articleHasReadableBody(article: Article | ArticleSummary): article is Article {
  if ('counts' in article || article.sourceType === 'pdf') return false
  return Boolean(article.sourceType === 'ebook' ? article.ebook?.chapters.length : article.contentHtml)
}

/** A later change wins; of two at the same time, the counts tell whether there was one. */
export function articleUpdateCanReplace(current: Article, candidate: Article | ArticleSummary): boolean {
  const lead = articleTimestamp(candidate) - articleTimestamp(current)
  return lead === 0 ? articleRevision(candidate) !== articleRevision(current) : lead > 0
}

function articleTimestamp({ updatedAt }: { updatedAt: string }) {
  return Date.parse(updatedAt) || 0
}

function articleRevision(article: Article | ArticleSummary) {
  const { annotationCount, thoughtCount, aiCommentCount, distillationCount } = articleCounts(article)
  return [annotationCount, thoughtCount, aiCommentCount, distillationCount].join(':')
}
