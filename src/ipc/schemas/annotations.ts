import { z } from 'zod'
import {
  agentReadingIntents,
  annotationConfidences,
  annotationEvidenceSources,
  annotationMoves,
  annotationTypes,
  reviewOpinionLabels,
} from '#shared/agents/agents.ts'
import { assistantProgressStatuses } from '#shared/agents/assistant-runtime-types.ts'
import { distillationStatuses, type DistillationReviewSession } from '#shared/annotations.ts'
import {
  anyRecordSchema,
  avatarSchema,
  boundedStringSchema,
  colorSchema,
  idSchema,
  nonnegativeIntegerSchema,
  ratioSchema,
  timestampSchema,
} from './scalars.ts'

export const textAnchorShapeSchema = z.object({
  exact: boundedStringSchema,
  prefix: boundedStringSchema,
  suffix: boundedStringSchema,
  start: nonnegativeIntegerSchema,
  end: nonnegativeIntegerSchema,
  paragraphId: idSchema.optional(),
  chapterId: idSchema.optional(),
  segmentId: idSchema.optional(),
  textStartInParagraph: nonnegativeIntegerSchema.optional(),
  textEndInParagraph: nonnegativeIntegerSchema.optional(),
  textStartInBook: nonnegativeIntegerSchema.optional(),
  textEndInBook: nonnegativeIntegerSchema.optional(),
  quoteHash: z.string().max(256).optional(),
})

const pageLengthSchema = z.number().positive().max(Number.MAX_SAFE_INTEGER)

const annotationAnchorSchema = z
  .discriminatedUnion('kind', [
    textAnchorShapeSchema.extend({ kind: z.undefined().optional() }),
    textAnchorShapeSchema.extend({
      kind: z.literal('pdf-text'),
      pageIndex: nonnegativeIntegerSchema,
      pageWidth: pageLengthSchema,
      pageHeight: pageLengthSchema,
      rects: z
        .array(z.object({ x: ratioSchema, y: ratioSchema, width: ratioSchema, height: ratioSchema }))
        .max(4096),
    }),
  ])
  .refine((anchor) => anchor.end >= anchor.start, {
    path: ['end'],
    message: 'The anchor ends before it starts',
  })

const authorLook = {
  username: idSchema,
  nickname: z.string().max(256).optional(),
  avatar: avatarSchema.optional(),
  annotationColor: colorSchema.optional(),
}

const annotationAuthorShapeSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('agent'), agentId: idSchema, ...authorLook }),
  z.object({ kind: z.literal('user'), userId: idSchema.optional(), ...authorLook }),
])

export const assistantProgressShapeSchema = z.object({
  steps: z
    .array(z.object({ id: idSchema, label: z.string().max(500), status: z.enum(assistantProgressStatuses) }))
    .max(100),
  fallbackMessage: boundedStringSchema.optional(),
})

export const commentSchema = z.object({
  id: idSchema,
  author: annotationAuthorShapeSchema,
  content: boundedStringSchema,
  createdAt: timestampSchema,
  replyTo: idSchema.optional(),
  readingIntent: z.enum(agentReadingIntents).optional(),
  reviewLabel: z.enum(reviewOpinionLabels).optional(),
  pending: z.boolean().optional(),
  assistantProgress: assistantProgressShapeSchema.optional(),
})

export const distillationSchema = z.object({
  status: z.enum(distillationStatuses),
  content: boundedStringSchema,
  publishedAt: timestampSchema.optional(),
  updatedAt: timestampSchema.optional(),
  reviewSessions: z.array(anyRecordSchema<DistillationReviewSession>()).max(1000).optional(),
})

export const annotationSchema = z.object({
  id: idSchema,
  anchor: annotationAnchorSchema,
  author: annotationAuthorShapeSchema,
  annotationType: z.enum(annotationTypes).optional(),
  moveType: z.enum(annotationMoves).optional(),
  whyHere: boundedStringSchema.optional(),
  evidenceUsed: z.array(z.enum(annotationEvidenceSources)).max(100).optional(),
  confidence: z.enum(annotationConfidences).optional(),
  shouldShow: z.boolean().optional(),
  color: colorSchema.min(1),
  readingIntent: z.enum(agentReadingIntents).optional(),
  comments: z.array(commentSchema).max(10_000),
  distillation: distillationSchema.optional(),
  createdAt: timestampSchema,
  updatedAt: timestampSchema,
})

export const annotationIdsSchema = z.object({ articleId: idSchema, annotationId: idSchema })
