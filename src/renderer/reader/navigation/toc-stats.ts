import { annotationColor } from '#core/reader/annotation-colors.ts'
import { buildTocAnnotationStats as countAnnotations, type TocItem } from '#core/reader/toc.ts'
import type { AgentPublicIdentity } from '#shared/agents/agents.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { UserProfile } from '#shared/user-profile.ts'

/** Counts the highlights that start in each section, and collects their colours. */
export function buildTocAnnotationStats(
  tocItems: readonly TocItem[],
  annotations: readonly Annotation[],
  userProfile: UserProfile,
  agents: readonly AgentPublicIdentity[],
) {
  return countAnnotations(tocItems, annotations, (annotation) =>
    annotationColor(annotation, userProfile, agents),
  )
}
