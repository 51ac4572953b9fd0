import { z } from 'zod'
import { readingScopeSourceLimit } from '#shared/reading-memory-requests.ts'
import { ARTICLE_SOURCE_TYPES } from '#shared/sources/source-type.ts'
import { textAnchorShapeSchema } from './annotations.ts'
import {
  boundedStringSchema,
  idSchema,
  nonnegativeIntegerSchema,
  ratioSchema,
  requestIdSchema,
} from './scalars.ts'

// What may go to a provider is named in full: every object here refuses keys that it does not know.

export const textAnchorSchema = z.strictObject(textAnchorShapeSchema.shape)
export const pageLengthSchema = z.number().positive().max(Number.MAX_SAFE_INTEGER)
export const pdfAnchorSchema = textAnchorSchema.extend({
  kind: z.literal('pdf-text'),
  pageIndex: nonnegativeIntegerSchema,
  pageWidth: pageLengthSchema,
  pageHeight: pageLengthSchema,
  rects: z
    .array(z.strictObject({ x: ratioSchema, y: ratioSchema, width: ratioSchema, height: ratioSchema }))
    .max(4096),
})

export const isOrdered = (start = 0, end = Infinity) => start <= end
export const hasOrderedTextRanges = (anchor: z.output<typeof textAnchorSchema>) =>
  isOrdered(anchor.start, anchor.end) &&
  isOrdered(anchor.textStartInParagraph, anchor.textEndInParagraph) &&
  isOrdered(anchor.textStartInBook, anchor.textEndInBook)

export const questionContextSchema = z.strictObject({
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

export const scopeSchema = (leastSources: number) =>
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

export const routeRevisionSchema = z.string().regex(/^[0-9a-f]{64}$/)

export const requestWith = <Shape extends z.ZodRawShape>(shape: Shape) =>
  z.strictObject({ requestId: requestIdSchema, ...shape })
