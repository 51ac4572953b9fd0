import { z } from 'zod'
import {
  agentReadingIntents,
  annotationConfidences,
  annotationEvidenceSources,
  annotationMoves,
  annotationTypes,
  reviewOpinionLabels,
} from '#shared/agents/agents.ts'
import {
  assistantProgressStatuses,
  type AssistantRuntimeProgress,
  type AssistantRuntimeProgressStep,
} from '#shared/agents/assistant-runtime-types.ts'
import {
  distillationStatuses,
  type Annotation,
  type AnnotationAuthorRef,
  type AnnotationDistillation,
  type AnnotationIds,
  type Comment,
  type DistillationReviewSession,
} from '#shared/annotations.ts'
import type { PdfRect, PdfTextAnchor, TextAnchor } from '#shared/text-anchor.ts'
import {
  anyRecordSchema,
  avatarSchema,
  boundedStringSchema,
  colorSchema,
  idSchema,
  nonnegativeIntegerSchema,
  ratioSchema,
  recordOf,
  timestampSchema,
} from './scalars.ts'

export const textAnchorShapeSchema = recordOf<TextAnchor>()({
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

export const pdfRectShapeSchema = recordOf<PdfRect>()({
  x: ratioSchema,
  y: ratioSchema,
  width: ratioSchema,
  height: ratioSchema,
})

export const pdfAnchorShapeSchema = recordOf<PdfTextAnchor>()({
  ...textAnchorShapeSchema.shape,
  kind: z.literal('pdf-text'),
  pageIndex: nonnegativeIntegerSchema,
  pageWidth: pageLengthSchema,
  pageHeight: pageLengthSchema,
  rects: z.array(pdfRectShapeSchema).max(4096),
})

const annotationAnchorSchema = z
  .discriminatedUnion('kind', [
    textAnchorShapeSchema.extend({ kind: z.undefined().optional() }),
    pdfAnchorShapeSchema,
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

type AuthorOf<Kind> = Extract<AnnotationAuthorRef, { kind: Kind }>

const annotationAuthorShapeSchema = z.discriminatedUnion('kind', [
  recordOf<AuthorOf<'agent'>>()({ kind: z.literal('agent'), agentId: idSchema, ...authorLook }),
  recordOf<AuthorOf<'user'>>()({ kind: z.literal('user'), userId: idSchema.optional(), ...authorLook }),
])

export const assistantProgressShapeSchema = recordOf<AssistantRuntimeProgress>()({
  steps: z
    .array(
      recordOf<AssistantRuntimeProgressStep>()({
        id: idSchema,
        label: z.string().max(500),
        status: z.enum(assistantProgressStatuses),
      }),
    )
    .max(100),
  fallbackMessage: boundedStringSchema.optional(),
})

export const commentSchema = recordOf<Comment>()({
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

export const distillationSchema = recordOf<AnnotationDistillation>()({
  status: z.enum(distillationStatuses),
  content: boundedStringSchema,
  publishedAt: timestampSchema.optional(),
  updatedAt: timestampSchema.optional(),
  reviewSessions: z.array(anyRecordSchema<DistillationReviewSession>()).max(1000).optional(),
})

export const annotationSchema = recordOf<Annotation>()({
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

export const annotationIdsSchema = recordOf<AnnotationIds>()({ articleId: idSchema, annotationId: idSchema })
