import type { Annotation } from '#shared/annotations.ts'
import type { ArticleActivityDates, ArticleCounts } from '#shared/sources/article-types.ts'
import { annotationThoughtComments, annotationThreadComments } from './comment-threads.ts'

/** A whole article has `annotations`. A summary has `counts` instead, and may have `activityDates`. */
export interface CountedArticle {
  annotations?: readonly Annotation[]
  counts?: ArticleCounts
  activityDates?: ArticleActivityDates
}

const creationTime = ({ createdAt }: { createdAt: string }) => createdAt

export function annotationHasPublishedDistillation(annotation: Pick<Annotation, 'distillation'>): boolean {
  return annotation.distillation?.status === 'published'
}

export function articlePublishedDistillationCount(annotations: readonly Annotation[]): number {
  return annotations.filter(annotationHasPublishedDistillation).length
}

/** Returns the dates of the agents' comments on a highlight, and of their messages in its reviews. */
export function annotationAiContributionDates(annotation: Annotation): string[] {
  const commentDates = new Map<string, string>()
  for (const comment of [...annotationThreadComments(annotation), ...annotationThoughtComments(annotation)]) {
    if (comment.author.kind === 'agent' && !commentDates.has(comment.id)) {
      commentDates.set(comment.id, comment.createdAt)
    }
  }
  const reviewDates = (annotation.distillation?.reviewSessions ?? [])
    .flatMap((session) => session.messages)
    .filter((message) => message.author.kind === 'agent')
    .map(creationTime)
  return [...commentDates.values(), ...reviewDates]
}

export function articleCounts(article: CountedArticle): ArticleCounts {
  if (article.counts) return article.counts
  const dates = annotationActivityDates(article.annotations ?? [])
  return {
    annotationCount: dates.annotations.length,
    thoughtCount: dates.thoughts.length,
    discussionCommentCount: dates.discussionComments.length,
    aiCommentCount: dates.aiComments.length,
    distillationCount: dates.distillations.length,
  }
}

export function articleActivityDates(article: CountedArticle): ArticleActivityDates {
  return article.activityDates ?? annotationActivityDates(article.annotations ?? [])
}

function annotationActivityDates(annotations: readonly Annotation[]): ArticleActivityDates {
  return {
    annotations: annotations.map(creationTime),
    thoughts: annotations.flatMap(annotationThoughtComments).map(creationTime),
    discussionComments: annotations.flatMap(annotationThreadComments).map(creationTime),
    aiComments: annotations.flatMap(annotationAiContributionDates),
    distillations: annotations.filter(annotationHasPublishedDistillation).map(publicationTime),
  }
}

function publicationTime({ distillation, updatedAt, createdAt }: Annotation): string {
  return distillation?.publishedAt || distillation?.updatedAt || updatedAt || createdAt
}
