import type { Annotation } from '#shared/annotations.ts'
import { defaultUserAnnotationColor, type UserProfile } from '#shared/user-profile.ts'
import { annotationHasPublishedDistillation } from './article-counts.ts'
import { annotationPersona, type AuthorAgent } from './authors.ts'

export function hasCustomAnnotationColor({ color, author }: Annotation): boolean {
  return Boolean(color) && color !== author.annotationColor
}

export function usesDistillationLineColor(annotation: Annotation): boolean {
  return annotationHasPublishedDistillation(annotation) && !hasCustomAnnotationColor(annotation)
}

/** The colour a highlight is drawn in: its own if one was chosen, else it follows its author's. */
export function annotationColor(
  annotation: Annotation,
  userProfile: UserProfile,
  agents: readonly AuthorAgent[],
  distillationColor?: string,
): string {
  if (distillationColor && usesDistillationLineColor(annotation)) return distillationColor
  if (hasCustomAnnotationColor(annotation)) return annotation.color
  return annotationPersona(annotation, userProfile, agents).color
}

export function annotationStoredColor({ color, author }: Annotation): string {
  return color || author.annotationColor || defaultUserAnnotationColor
}
