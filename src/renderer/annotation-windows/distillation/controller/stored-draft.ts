import type { AnnotationIds } from '#shared/annotations.ts'
import type { DistillationPorts } from './state.ts'

export type StoredDraft = ReturnType<typeof storedDraft>

/** The copy of the working draft that outlives its window. */
export function storedDraft(
  storage: DistillationPorts['storage'],
  { articleId, annotationId }: AnnotationIds,
) {
  const key = `annotation-distillation-draft:${articleId}:${annotationId}`
  return {
    read: () => storage.getItem(key),
    remove: () => storage.removeItem(key),
    /** False when the storage is full. */
    write(draft: string): boolean {
      try {
        storage.setItem(key, draft)
        return true
      } catch (error) {
        console.warn('[distillation] the draft could not be stored', error)
        return false
      }
    },
  }
}
