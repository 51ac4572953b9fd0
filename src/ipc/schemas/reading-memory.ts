import { z } from 'zod'
import type { ReadingMemoryChannels } from '#ipc/reading-memory.ts'
import {
  readingQuestionLimit,
  readingReviewAnswerLimit,
  readingScopeSourceLimit,
} from '#shared/reading-memory-requests.ts'
import { reportedUsageKeys } from '#shared/reading-memory-usage.ts'
import { readingReviewDecisions } from '#shared/reading-memory.ts'
import { ARTICLE_SOURCE_TYPES } from '#shared/sources/source-type.ts'
import { textAnchorShapeSchema } from './annotation-shapes.ts'
import {
  boundedStringSchema,
  idSchema,
  nonnegativeIntegerSchema,
  ratioSchema,
  requestIdSchema,
} from './scalars.ts'
import type { Schemas } from './schemas.ts'

// What may go to a provider is named in full: every object here refuses keys that it does not know.

const textAnchorSchema = z.strictObject(textAnchorShapeSchema.shape)
const pageLengthSchema = z.number().positive().max(Number.MAX_SAFE_INTEGER)
const pdfAnchorSchema = textAnchorSchema.extend({
  kind: z.literal('pdf-text'),
  pageIndex: nonnegativeIntegerSchema,
  pageWidth: pageLengthSchema,
  pageHeight: pageLengthSchema,
  rects: z
    .array(z.strictObject({ x: ratioSchema, y: ratioSchema, width: ratioSchema, height: ratioSchema }))
    .max(4096),
})

const isOrdered = (start = 0, end = Infinity) => start <= end
const hasOrderedTextRanges = (anchor: z.output<typeof textAnchorSchema>) =>
  isOrdered(anchor.start, anchor.end) &&
  isOrdered(anchor.textStartInParagraph, anchor.textEndInParagraph) &&
  isOrdered(anchor.textStartInBook, anchor.textEndInBook)

const questionContextSchema = z.strictObject({
  sourceType: z.enum(ARTICLE_SOURCE_TYPES),
  quote: boundedStringSchema.min(1),
  title: z.string().max(10_000).optional(),
  locationLabel: z.string().max(1000).optional(),
  anchor: z
    .union([pdfAnchorSchema, textAnchorSchema])
    .refine(hasOrderedTextRanges, 'The anchor ends before it starts')
    .optional(),
  nearbyText: boundedStringSchema.optional(),
})

const scopeSchema = (leastSources: number) =>
  z.discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('library') }),
    z.strictObject({ kind: z.literal('collection'), collectionId: idSchema }),
    z.strictObject({
      kind: z.literal('sources'),
      sources: z
        .array(z.strictObject({ kind: z.literal('article'), id: idSchema }))
        .min(leastSources)
        .max(readingScopeSourceLimit),
    }),
  ])

const routeRevisionSchema = z.string().regex(/^[0-9a-f]{64}$/)

const requestWith = <Shape extends z.ZodRawShape>(shape: Shape) =>
  z.tuple([z.strictObject({ requestId: requestIdSchema, ...shape })])
const requestRef = requestWith({})

export const readingMemoryIpcInvokeSchemas: Schemas<ReadingMemoryChannels> = {
  'reading-memory:record-usage': z.tuple([z.enum(reportedUsageKeys)]),
  'reading-memory:relations:search': requestWith({
    articleId: idSchema,
    context: questionContextSchema,
    question: z.string().max(readingQuestionLimit).optional(),
  }),
  'reading-memory:relations:judge': requestRef,
  'reading-memory:relations:cancel': requestRef,
  'reading-memory:library:context': z.tuple([z.strictObject({ scope: scopeSchema(0) })]),
  'reading-memory:library:search': requestWith({
    question: z.string().trim().min(1).max(readingQuestionLimit),
    scope: scopeSchema(1),
    expectedRouteRevision: routeRevisionSchema,
  }),
  'reading-memory:library:answer': requestRef,
  'reading-memory:library:cancel': requestRef,
  'reading-memory:review:start': requestWith({
    asset: z.strictObject({
      articleId: idSchema,
      annotationId: idSchema,
      assetType: z.enum(['comment', 'distillation']),
      assetId: idSchema,
    }),
  }),
  'reading-memory:review:reveal': requestWith({ answer: z.string().trim().max(readingReviewAnswerLimit) }),
  'reading-memory:review:history': requestWith({
    cursor: z.strictObject({ createdAt: z.iso.datetime({ offset: true }).max(64), id: idSchema }).optional(),
  }),
  'reading-memory:review:submit': requestWith({
    eventId: idSchema,
    decision: z.enum(readingReviewDecisions),
  }),
  'reading-memory:review:cancel': requestWith({ comparisonId: requestIdSchema.optional() }),
  'reading-memory:review:search-evidence': requestWith({
    comparisonId: requestIdSchema,
    expectedRouteRevision: routeRevisionSchema,
  }),
  'reading-memory:review:compare-evidence': requestWith({ comparisonId: requestIdSchema }),
}
