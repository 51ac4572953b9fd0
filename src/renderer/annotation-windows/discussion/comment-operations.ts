import { annotationColor } from '#core/reader/annotation-colors.ts'
import {
  deleteAnnotationComment,
  editUserComment,
  isEditableUserComment,
  setAnnotationColor,
} from '#core/reader/annotations.ts'
import type { VarelithDesktopApi } from '#preload/desktop-api.ts'
import { annotationsWithSavedComment } from '#renderer/app/state/actions/annotation-lists.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { Annotation, Comment } from '#shared/annotations.ts'
import { announceFailure, explainFailure } from './failures.ts'
import { discussionThreads } from './threads.ts'
import type { DiscussionWindowStore } from './window-store.ts'

export type CommentOperations = ReturnType<typeof createCommentOperations>

/** The window hears no patch of its own saves, so it makes each change itself once it is stored. */
export function createCommentOperations(
  store: DiscussionWindowStore,
  bridge: VarelithDesktopApi['article'],
  noteOwnChange: () => void,
) {
  const { ids, events } = store

  function commit(change: (annotation: Annotation) => Annotation | undefined) {
    store.changeAnnotation((annotation) => change(annotation) ?? annotation)
    noteOwnChange()
  }

  async function saveComment(comment: Comment, changedAt = comment.createdAt): Promise<void> {
    const patch = await bridge.saveComment({ ...ids, comment, updatedAt: new Date().toISOString() })
    if (!patch) throw new Error(t('common.saveFailed'))
    commit((annotation) => annotationsWithSavedComment([annotation], annotation.id, comment, changedAt)?.[0])
  }

  /** After a failure the editor stays open with its text. */
  async function editComment(commentId: string, text: string): Promise<void> {
    const discussion = store.ready()
    const comment = discussion?.annotation.comments.find(({ id }) => id === commentId)
    const edited =
      discussion &&
      comment &&
      isEditableUserComment(comment, discussion.userProfile) &&
      editUserComment(comment, text)
    try {
      if (edited) await saveComment(edited, new Date().toISOString())
      events.editEnded(commentId)
    } catch (error) {
      announceFailure('comment edit failed', { ...ids, commentId, error }, 'discussion.editFailed')
    }
  }

  /** A thought takes its replies with it. */
  async function deleteComment(commentId: string): Promise<void> {
    if (store.getState().deletingCommentId) return
    events.commentDeleteStarted(commentId)
    try {
      const patch = await bridge.deleteComment({ ...ids, commentId })
      if (!patch && !(await annotationExists())) return store.ended({ type: 'removed' })
      commit((annotation) => deleteAnnotationComment([annotation], annotation.id, commentId)?.[0])
      events.commentDeleted(commentId)
      if (store.getState().selectedThoughtId === commentId) selectFirstThought()
    } catch (error) {
      const details = { ...ids, commentId, error }
      events.commentDeleteFailed(
        explainFailure('comment deletion failed', details, 'discussion.deleteFailed').message,
      )
    }
  }

  async function annotationExists() {
    const article = await bridge.getForReading(ids.articleId)
    return article?.annotations.some(({ id }) => id === ids.annotationId)
  }

  function selectFirstThought() {
    const [first] = discussionThreads(
      store.ready()?.annotation.comments ?? [],
      store.getState().pinnedThoughtIds,
    )
    events.thoughtSelected(first?.root.id ?? null)
  }

  async function changeAnnotationColor(color: string): Promise<void> {
    const discussion = store.ready()
    if (!discussion) return
    const { annotation, userProfile, agents } = discussion
    if (
      !annotation.author.annotationColor &&
      annotationColor(annotation, userProfile, agents.personas) === color
    )
      return
    const updatedAt = new Date().toISOString()
    try {
      if (await bridge.saveAnnotationColor({ ...ids, color, updatedAt }))
        commit((latest) => setAnnotationColor(latest, color, updatedAt))
    } catch (error) {
      announceFailure('highlight color update failed', { ...ids, error }, 'discussion.colorFailed')
    }
  }

  return { saveComment, editComment, deleteComment, changeAnnotationColor }
}
