import { z } from 'zod'
import type { ArticleReadingProgress, BookPlace } from '#shared/sources/article-types.ts'
import type {
  ReaderChatMessage,
  ReaderChatSession,
  ReaderChatState,
  ReaderQuestionContext,
} from '#shared/sources/reader-chat.ts'
import { annotationIdsSchema, assistantProgressShapeSchema, distillationSchema } from './annotations.ts'
import {
  anyRecordSchema,
  boundedStringSchema,
  idSchema,
  nonnegativeIntegerSchema,
  ratioSchema,
  recordOf,
  timestampSchema,
} from './scalars.ts'

type ProgressOf<Kind> = Extract<ArticleReadingProgress, { kind: Kind }>

const bookPlaceSchema = recordOf<BookPlace>()({
  chapterIndex: nonnegativeIntegerSchema,
  textOffset: nonnegativeIntegerSchema,
})

export const articleReadingProgressSchema = z.discriminatedUnion('kind', [
  recordOf<ProgressOf<'scroll'>>()({
    kind: z.literal('scroll'),
    progress: ratioSchema,
    textOffset: nonnegativeIntegerSchema.optional(),
    updatedAt: timestampSchema,
  }),
  recordOf<ProgressOf<'page'>>()({
    kind: z.literal('page'),
    pageIndex: nonnegativeIntegerSchema,
    pageCount: z.int().min(1),
    pageOffset: z.number().optional(),
    updatedAt: timestampSchema,
  }),
  recordOf<ProgressOf<'chapter'>>()({
    kind: z.literal('chapter'),
    chapterIndex: nonnegativeIntegerSchema,
    chapterProgress: ratioSchema,
    bookProgress: ratioSchema,
    textOffset: nonnegativeIntegerSchema.optional(),
    page: z.object({ start: bookPlaceSchema, end: bookPlaceSchema }).optional(),
    readUntil: bookPlaceSchema.optional(),
    updatedAt: timestampSchema,
  }),
])

const readerChatMessageSchema = recordOf<ReaderChatMessage>()({
  id: idSchema,
  role: z.enum(['user', 'assistant']),
  content: boundedStringSchema,
  assistantId: idSchema.optional(),
  assistantProgress: assistantProgressShapeSchema.optional(),
  context: anyRecordSchema<ReaderQuestionContext>().optional(),
  createdAt: timestampSchema,
})

const readerChatSessionSchema = recordOf<ReaderChatSession>()({
  id: idSchema,
  articleId: idSchema,
  title: z.string().max(10_000).optional(),
  createdAt: timestampSchema,
  updatedAt: timestampSchema,
  messages: z.array(readerChatMessageSchema).max(100_000),
})

export const readerChatStateSchema = recordOf<ReaderChatState>()({
  articleId: idSchema,
  activeSessionId: idSchema,
  selectedAssistantId: idSchema.optional(),
  sessions: z.array(readerChatSessionSchema).max(10_000),
  createdAt: timestampSchema,
  updatedAt: timestampSchema,
})

// The key `distillation` is required, because `undefined` removes the distillation. A forgotten key must not do that.
export const distillationWriteSchema = annotationIdsSchema
  .extend({
    distillation: distillationSchema.optional(),
    expectedDistillationUpdatedAt: timestampSchema.nullable(),
    updatedAt: timestampSchema.optional(),
  })
  .refine((input) => 'distillation' in input, { path: ['distillation'], message: 'The key must be present' })
  .transform((input) => ({ ...input, distillation: input.distillation }))
