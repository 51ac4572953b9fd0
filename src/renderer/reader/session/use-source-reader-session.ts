import { useMemo, useState } from 'react'
import { publicAnnotationAgents, publicPersonaAgents } from '#renderer/app/state/agents/public-agents.ts'
import type { ReaderArticleActions } from '#renderer/reader/bookcase-props.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { UiLanguage } from '#shared/settings-types.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import type { AnnotationListeners } from './annotation-operations.ts'
import { usePendingAnnotationAgents } from './use-pending-annotation-agents.ts'
import { useSourceAnnotations } from './use-source-annotations.ts'

export interface SourceReaderSessionInput extends AnnotationListeners {
  agents: Agent[]
  annotations: Annotation[]
  article: Article
  clearPendingOnArticleChange?: boolean
  clearPendingOnDeleteAnnotation?: boolean
  /** Makes an annotation the active one; null clears it. */
  onOpenAnnotation?: (annotationId: string | null) => void
  uiLanguage: UiLanguage
  userProfile: UserProfile
}

/** The annotations of the open article and the agents who write on them. */
export function useSourceReaderSession(
  input: SourceReaderSessionInput,
  articleActions: ReaderArticleActions,
  openAnnotation: (annotationId: string) => void,
) {
  const { agents, article, uiLanguage } = input
  const annotationAgents = useMemo(() => publicAnnotationAgents(agents, uiLanguage), [agents, uiLanguage])
  const personaAgents = useMemo(() => publicPersonaAgents(agents, uiLanguage), [agents, uiLanguage])
  const pending = usePendingAnnotationAgents()

  const [seenArticleId, setSeenArticleId] = useState(article.id)
  if (seenArticleId !== article.id) {
    setSeenArticleId(article.id)
    if (input.clearPendingOnArticleChange) pending.clearAllPendingAnnotationAgents()
  }

  const annotations = useSourceAnnotations({
    ...input,
    annotationAgents,
    articleActions,
    onOpenAnnotation: openAnnotation,
    onBeforeDeleteAnnotation(annotationId) {
      input.onBeforeDeleteAnnotation?.(annotationId)
      if (input.clearPendingOnDeleteAnnotation) pending.clearPendingAnnotationAgents(annotationId)
    },
  })
  return { annotationAgents, article, personaAgents, ...pending, ...annotations }
}
