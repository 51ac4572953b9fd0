import type { AnnotationIds } from '#shared/annotations.ts'

/** Where local storage holds a text that was typed in one of an annotation's windows. */
export const draftKey = (name: string, { articleId, annotationId }: AnnotationIds) =>
  `annotation-${name}-draft:${articleId}:${annotationId}`

const unsentMessageKey = /^annotation-(?:discussion-.+?|review)-draft:(.+)$/

/** Of one annotation, or of all of an article. The draft of a distillation stays. */
export function forgetUnsentMessages(articleId: string, annotationId?: string): void {
  for (const key of Object.keys(localStorage)) {
    const owner = unsentMessageKey.exec(key)?.[1]
    const isGone = annotationId
      ? owner === `${articleId}:${annotationId}`
      : owner?.startsWith(`${articleId}:`)
    if (isGone) localStorage.removeItem(key)
  }
}
