import type { DistillationCommittedEvent } from '#shared/annotation-windows.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { Article } from '#shared/sources/article-types.ts'

/** The article as it stood before the event's change, or stands after it. */
export function articleAroundCommit(
  article: Article,
  event: DistillationCommittedEvent,
  moment: 'before' | 'after',
  updatedAt: string,
): Article {
  const annotation = article.annotations.find(({ id }) => id === event.annotationId)
  const distillation = event.distillation ?? annotation?.distillation
  if (!annotation || !distillation || (event.transition === 'update' && moment === 'before')) return article
  const published = (event.transition === 'unpublish') === (moment === 'before')
  const changed: Annotation = {
    ...annotation,
    distillation: { ...distillation, status: published ? 'published' : 'unpublished' },
  }
  const annotations = article.annotations.map((each) => (each === annotation ? changed : each))
  return { ...article, annotations, updatedAt }
}

/** Keeps the objects of unchanged annotations, so that their cards are not drawn again. */
export function articleReusingAnnotations(current: Article | null, next: Article): Article {
  if (current?.id !== next.id) return next
  const known = new Map(current.annotations.map((annotation) => [annotation.id, annotation]))
  const annotations = next.annotations.map((annotation) => {
    const same = known.get(annotation.id)
    return same && JSON.stringify(same) === JSON.stringify(annotation) ? same : annotation
  })
  return { ...next, annotations }
}

export function articleDistillationStateChanged(previous: Article, next: Article): boolean {
  return distillationSignatures(previous).symmetricDifference(distillationSignatures(next)).size > 0
}

function distillationSignatures({ annotations }: Article): Set<string> {
  const signatures = annotations.flatMap(({ id, distillation }) => {
    if (!distillation) return []
    const { status, content, publishedAt, updatedAt } = distillation
    return [id, status, content, publishedAt, updatedAt].join('\u001f')
  })
  return new Set(signatures)
}
