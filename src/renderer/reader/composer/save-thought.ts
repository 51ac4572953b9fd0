import { createUserAnnotation, isEditableUserComment } from '#core/reader/annotations.ts'
import type { ComposerRequest } from '#renderer/reader/contract.ts'
import type {
  AnnotationsRef,
  createAnnotationOperations,
} from '#renderer/reader/session/annotation-operations.ts'
import type { UserProfile } from '#shared/user-profile.ts'

type Session = Pick<
  ReturnType<typeof createAnnotationOperations>,
  'addComment' | 'editComment' | 'saveAnnotation'
> & {
  annotationsRef: AnnotationsRef
}

export interface SavedThought {
  annotationId: string
  isNew: boolean
}

const lastSaves = new WeakMap<ComposerRequest, Promise<SavedThought | undefined>>()

/** A request makes one annotation however often it is submitted: later notes replace its thought, in turn. */
export function saveThought(
  session: Session,
  userProfile: UserProfile,
  request: ComposerRequest,
  note: string,
): Promise<SavedThought> {
  const last = lastSaves.get(request)

  async function save(): Promise<SavedThought> {
    const earlier = await last
    const stored = session.annotationsRef.current.find(({ id }) => id === earlier?.annotationId)
    if (!stored) {
      const annotation = createUserAnnotation(request.anchor, userProfile, note)
      await session.saveAnnotation(annotation)
      return { annotationId: annotation.id, isNew: true }
    }
    const thought = stored.comments.find((comment) => isEditableUserComment(comment, userProfile))
    await (thought ? session.editComment(stored.id, thought.id, note) : session.addComment(stored.id, note))
    return { annotationId: stored.id, isNew: false }
  }

  const saved = save()
  lastSaves.set(
    request,
    saved.catch(() => last),
  )
  return saved
}
