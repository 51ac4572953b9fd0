import {
  readingQuestionLimit,
  readingReviewAnswerLimit,
  type Judged,
  type ReadingLibraryAnswerResult,
  type ReadingLibraryContextReply,
  type ReadingLibrarySearchResult,
  type ReadingRelationsResult,
  type ReadingReviewComparisonResult,
  type ReadingReviewHistoryPage,
  type ReadingReviewQueueResult,
  type ReadingReviewRevealResult,
  type ReadingReviewSession,
  type ReadingReviewSubmitResult,
} from '#shared/reading-memory-requests.ts'
import { reportedUsageKeys } from '#shared/reading-memory-usage.ts'
import { readingReviewDecisions } from '#shared/reading-memory.ts'
import { mainOnly, reply, type Channels } from './channel.ts'

// These requests only hold a database lease while they use the database. So restoring a backup never waits for a search
// or a provider.
const request = { roles: mainOnly, databaseIndependent: true } as const

export const readingMemoryChannels = {
  'reading-memory:record-usage': {
    method: 'readingMemory.recordUsage',
    ...request,
    args: ({ z }) => [z.enum(reportedUsageKeys)],
    reply: reply<void>(),
  },
  'reading-memory:confirm-privacy': {
    method: 'readingMemory.confirmPrivacy',
    ...request,
    reply: reply<void>(),
  },
  'reading-memory:relations:search': {
    method: 'readingMemory.relations.search',
    ...request,
    args: ({ idSchema, questionContextSchema, requestWith, z }) => [
      requestWith({
        articleId: idSchema,
        context: questionContextSchema,
        question: z.string().max(readingQuestionLimit).optional(),
      }),
    ],
    reply: reply<ReadingRelationsResult>(),
  },
  'reading-memory:relations:judge': {
    method: 'readingMemory.relations.judge',
    ...request,
    args: ({ requestWith }) => [requestWith({})],
    reply: reply<Judged<ReadingRelationsResult>>(),
  },
  'reading-memory:relations:cancel': {
    method: 'readingMemory.relations.cancel',
    ...request,
    args: ({ requestWith }) => [requestWith({})],
    reply: reply<void>(),
  },
  'reading-memory:library:context': {
    method: 'readingMemory.library.context',
    ...request,
    args: ({ idSchema, scopeSchema, z }) => [
      z.strictObject({ scope: scopeSchema(0), evidenceIds: z.array(idSchema).optional() }),
    ],
    reply: reply<ReadingLibraryContextReply>(),
  },
  'reading-memory:library:search': {
    method: 'readingMemory.library.search',
    ...request,
    args: ({ requestWith, routeRevisionSchema, scopeSchema, z }) => [
      requestWith({
        question: z.string().trim().min(1).max(readingQuestionLimit),
        scope: scopeSchema(1),
        expectedRouteRevision: routeRevisionSchema,
      }),
    ],
    reply: reply<ReadingLibrarySearchResult>(),
  },
  'reading-memory:library:answer': {
    method: 'readingMemory.library.answer',
    ...request,
    args: ({ requestWith }) => [requestWith({})],
    reply: reply<ReadingLibraryAnswerResult>(),
  },
  'reading-memory:library:cancel': {
    method: 'readingMemory.library.cancel',
    ...request,
    args: ({ requestWith }) => [requestWith({})],
    reply: reply<void>(),
  },
  'reading-memory:review:queue': {
    method: 'readingMemory.review.queue',
    ...request,
    reply: reply<ReadingReviewQueueResult>(),
  },
  'reading-memory:review:start': {
    method: 'readingMemory.review.start',
    ...request,
    args: ({ idSchema, requestWith, z }) => [
      requestWith({
        asset: z.strictObject({
          articleId: idSchema,
          annotationId: idSchema,
          assetType: z.enum(['comment', 'distillation']),
          assetId: idSchema,
        }),
      }),
    ],
    reply: reply<ReadingReviewSession>(),
  },
  'reading-memory:review:reveal': {
    method: 'readingMemory.review.reveal',
    ...request,
    args: ({ requestWith, z }) => [requestWith({ answer: z.string().trim().max(readingReviewAnswerLimit) })],
    reply: reply<ReadingReviewRevealResult>(),
  },
  'reading-memory:review:history': {
    method: 'readingMemory.review.history',
    ...request,
    args: ({ idSchema, requestWith, z }) => [
      requestWith({
        cursor: z
          .strictObject({ createdAt: z.iso.datetime({ offset: true }).max(64), id: idSchema })
          .optional(),
      }),
    ],
    reply: reply<ReadingReviewHistoryPage>(),
  },
  'reading-memory:review:submit': {
    method: 'readingMemory.review.submit',
    ...request,
    args: ({ idSchema, requestWith, z }) => [
      requestWith({
        eventId: idSchema,
        decision: z.enum(readingReviewDecisions),
      }),
    ],
    reply: reply<ReadingReviewSubmitResult>(),
  },
  'reading-memory:review:cancel': {
    method: 'readingMemory.review.cancel',
    ...request,
    args: ({ requestIdSchema, requestWith }) => [requestWith({ comparisonId: requestIdSchema.optional() })],
    reply: reply<void>(),
  },
  'reading-memory:review:search-evidence': {
    method: 'readingMemory.review.searchEvidence',
    ...request,
    args: ({ requestIdSchema, requestWith, routeRevisionSchema }) => [
      requestWith({
        comparisonId: requestIdSchema,
        expectedRouteRevision: routeRevisionSchema,
      }),
    ],
    reply: reply<ReadingReviewComparisonResult>(),
  },
  'reading-memory:review:compare-evidence': {
    method: 'readingMemory.review.compareEvidence',
    ...request,
    args: ({ requestIdSchema, requestWith }) => [requestWith({ comparisonId: requestIdSchema })],
    reply: reply<Judged<ReadingReviewComparisonResult>>(),
  },
} as const satisfies Channels
