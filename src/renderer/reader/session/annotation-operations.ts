import { annotationColor } from '#core/reader/annotation-colors.ts'
import {
  appendAnnotationComment,
  createUserComment,
  deleteAnnotationComment,
  editUserComment,
  isEditableUserComment,
} from '#core/reader/annotations.ts'
import { findMentionedAgents } from '#core/reader/mentions.ts'
import {
  annotationsWithSavedAnnotation,
  annotationsWithSavedComment,
  articleWithAnnotations,
} from '#renderer/app/state/actions/annotation-lists.ts'
import type { ReaderArticleActions } from '#renderer/reader/bookcase-props.ts'
import type { AgentPublicIdentity } from '#shared/agents/agents.ts'
import type { Annotation, Comment } from '#shared/annotations.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'

export interface AnnotationsChange {
  previousAnnotations: Annotation[]
  nextAnnotations: Annotation[]
  previousArticle: Article
  nextArticle: Article
}

export interface AnnotationListeners {
  onArticleChange: (article: Article) => void
  onAnnotationsApplied?: (change: AnnotationsChange) => void
  onAnnotationsSaved?: (change: AnnotationsChange) => void
  /** Told once the deletion is stored, before the annotation leaves the list. */
  onBeforeDeleteAnnotation?: (annotationId: string) => void
  onCommentSaved?: (report: {
    annotation: Annotation
    comment: Comment
    mentionedAgents: AgentPublicIdentity[]
  }) => void
  onOpenAnnotation?: (annotationId: string) => void
}

/** The reader as of its latest render. */
export interface AnnotationHost extends AnnotationListeners {
  annotationAgents: readonly AgentPublicIdentity[]
  article: Article
  articleActions: Omit<ReaderArticleActions, 'saveArticleReadingProgress'>
  userProfile: UserProfile
}

export interface AnnotationsRef {
  current: Annotation[]
}

const now = () => new Date().toISOString()

/** A save answers no time when its article or highlight is gone. The notice then has only its title to say. */
function stored(savedAt: string | undefined): string {
  if (!savedAt) throw new Error('')
  return savedAt
}

/** The edits of one article's annotations. Each is stored first, and shown only if the article is still open. */
export function createAnnotationOperations(
  articleId: string,
  reader: {
    host: () => AnnotationHost
    annotationsRef: AnnotationsRef
    isCurrentArticle: (articleId: string) => boolean
  },
) {
  const { host, annotationsRef } = reader
  const isOpen = () => reader.isCurrentArticle(articleId)
  const find = (id: string, list: Annotation[] | null = annotationsRef.current) =>
    list?.find((annotation) => annotation.id === id)

  function apply(annotations: Annotation[] | null, updatedAt: string): AnnotationsChange | null {
    if (!annotations || !isOpen()) return null
    const { article, onArticleChange } = host()
    const previousAnnotations = annotationsRef.current
    const nextArticle = articleWithAnnotations(article, annotations, updatedAt)
    annotationsRef.current = nextArticle.annotations
    onArticleChange(nextArticle)
    return {
      previousAnnotations,
      nextAnnotations: nextArticle.annotations,
      previousArticle: { ...article, annotations: previousAnnotations },
      nextArticle,
    }
  }

  function applySaved(annotations: Annotation[] | null, updatedAt: string): boolean {
    const change = apply(annotations, updatedAt)
    if (change) host().onAnnotationsSaved?.(change)
    return change !== null
  }

  /** Shows a change that was stored elsewhere. */
  function applyAnnotations(annotations: Annotation[], updatedAt = now()): Article | null {
    const change = apply(annotations, updatedAt)
    if (change) host().onAnnotationsApplied?.(change)
    return change?.nextArticle ?? null
  }

  async function saveAnnotation(annotation: Annotation) {
    const savedAt = stored(await host().articleActions.saveArticleAnnotation(articleId, annotation, now()))
    applySaved(annotationsWithSavedAnnotation(annotationsRef.current, annotation), savedAt)
  }

  async function saveComment(annotationId: string, comment: Comment, updatedAt = now()) {
    if (!find(annotationId)) return
    const savedAt = stored(
      await host().articleActions.saveArticleComment(articleId, annotationId, comment, updatedAt),
    )
    applySaved(annotationsWithSavedComment(annotationsRef.current, annotationId, comment, savedAt), savedAt)
  }

  async function addComment(annotationId: string, content: string, replyTo?: string) {
    if (!content.trim()) return
    const comment = createUserComment(host().userProfile, content, { replyTo })
    const annotation = find(
      annotationId,
      appendAnnotationComment(annotationsRef.current, annotationId, comment, now()),
    )
    if (!annotation) return
    await saveComment(annotationId, comment)
    if (!isOpen()) return
    const { annotationAgents, onCommentSaved, onOpenAnnotation } = host()
    onOpenAnnotation?.(annotationId)
    onCommentSaved?.({
      annotation,
      comment,
      mentionedAgents: findMentionedAgents(comment.content, annotationAgents),
    })
  }

  async function editComment(annotationId: string, commentId: string, content: string) {
    const comment = find(annotationId)?.comments.find(({ id }) => id === commentId)
    if (!comment || !isEditableUserComment(comment, host().userProfile)) return
    const edited = editUserComment(comment, content)
    if (edited) await saveComment(annotationId, edited)
  }

  async function deleteAnnotation(annotationId: string) {
    const savedAt = await host().articleActions.deleteArticleAnnotation(articleId, annotationId)
    if (!isOpen()) return
    host().onBeforeDeleteAnnotation?.(annotationId)
    applySaved(
      annotationsRef.current.filter(({ id }) => id !== annotationId),
      savedAt ?? now(),
    )
  }

  async function deleteComment(annotationId: string, commentId: string) {
    const withoutComment = () => deleteAnnotationComment(annotationsRef.current, annotationId, commentId)
    if (!withoutComment()) return
    const savedAt = await host().articleActions.deleteArticleComment(articleId, annotationId, commentId)
    if (applySaved(withoutComment(), savedAt ?? now())) host().onOpenAnnotation?.(annotationId)
  }

  /** The new colour comes back with the host's next list. */
  async function changeAnnotationColor(annotationId: string, chosen: string) {
    const { annotationAgents, articleActions, userProfile } = host()
    const annotation = find(annotationId)
    const color = chosen.trim()
    if (!annotation || !color) return
    // A colour that is only the author's is worth saving again: it then becomes the highlight's own.
    const unchanged =
      !annotation.author.annotationColor &&
      annotationColor(annotation, userProfile, annotationAgents) === color
    if (unchanged) return
    stored(await articleActions.saveArticleAnnotationColor(articleId, annotationId, color, now()))
  }

  return {
    addComment,
    applyAnnotations,
    changeAnnotationColor,
    deleteAnnotation,
    deleteComment,
    editComment,
    saveAnnotation,
    saveComment,
  }
}

/** The host's list with the saves that it has not rendered yet; any new list of the host wins over them. */
export function createAnnotationsRef(hostList: () => Annotation[]): AnnotationsRef {
  let overlay: { base: Annotation[]; next: Annotation[] } | undefined
  return {
    get current() {
      const list = hostList()
      return overlay?.base === list ? overlay.next : list
    },
    set current(next) {
      overlay = { base: hostList(), next }
    },
  }
}
