import { deleteAnnotationComment, setAnnotationColor, sortAnnotations } from '#core/reader/annotations.ts'
import type { Annotation, Comment } from '#shared/annotations.ts'
import type { Article } from '#shared/sources/article-types.ts'

export function articleWithAnnotations(
  article: Article,
  annotations: Annotation[],
  updatedAt = new Date().toISOString(),
): Article {
  return { ...article, annotations: sortAnnotations(annotations), updatedAt }
}

/** Add-only: a reply that comes late must not undo what the reader has done to the annotation since. */
export function annotationsWithAddedAnnotation(annotations: Annotation[], saved: Annotation) {
  return hasId(annotations, saved.id) ? annotations : [...annotations, saved]
}

/** Add-only, like `annotationsWithAddedAnnotation`. */
export function annotationsWithAddedComment(annotations: Annotation[], annotationId: string, saved: Comment) {
  return changeAnnotation(annotations, annotationId, (annotation) =>
    hasId(annotation.comments, saved.id)
      ? annotation
      : { ...annotation, comments: [...annotation.comments, saved] },
  )
}

export function annotationsWithSavedAnnotation(annotations: Annotation[], saved: Annotation) {
  return replaceOrAppend(annotations, saved)
}

/** Null when there is no such annotation. */
export function annotationsWithSavedComment(
  annotations: Annotation[],
  annotationId: string,
  saved: Comment,
  updatedAt: string,
) {
  if (!hasId(annotations, annotationId)) return null
  return changeAnnotation(annotations, annotationId, (annotation) => ({
    ...annotation,
    comments: replaceOrAppend(annotation.comments, saved),
    updatedAt,
  }))
}

export function annotationsWithSavedColor(
  annotations: Annotation[],
  annotationId: string,
  color: string,
  updatedAt: string,
) {
  return changeAnnotation(annotations, annotationId, (annotation) =>
    setAnnotationColor(annotation, color, updatedAt),
  )
}

export function annotationsWithoutDeletedComment(
  annotations: Annotation[],
  annotationId: string,
  commentId: string,
  updatedAt: string,
) {
  return (
    deleteAnnotationComment(annotations, annotationId, commentId, updatedAt) ??
    changeAnnotation(annotations, annotationId, (annotation) => ({ ...annotation, updatedAt }))
  )
}

function hasId(items: readonly { id: string }[], id: string) {
  return items.some((item) => item.id === id)
}

function replaceOrAppend<Item extends { id: string }>(items: readonly Item[], saved: Item) {
  const index = items.findIndex(({ id }) => id === saved.id)
  return index < 0 ? [...items, saved] : items.with(index, saved)
}

function changeAnnotation(
  annotations: Annotation[],
  id: string,
  change: (annotation: Annotation) => Annotation,
) {
  return annotations.map((annotation) => (annotation.id === id ? change(annotation) : annotation))
}
