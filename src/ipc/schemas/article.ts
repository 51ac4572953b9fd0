import { z } from 'zod'
import type { ArticleChannels } from '#ipc/article.ts'
import { ARTICLE_SOURCE_TYPES } from '#shared/sources/article-types.ts'
import type { ReaderQuestionContext } from '#shared/sources/reader-chat.ts'
import {
  annotationSchema,
  assistantProgressShapeSchema,
  commentSchema,
  distillationSchema,
} from './annotation-shapes.ts'
import {
  anyRecordSchema,
  boundedStringSchema,
  idSchema,
  nonnegativeIntegerSchema,
  pageSizeSchema,
  positivePageSchema,
  querySchema,
  ratioSchema,
  timestampSchema,
} from './scalars.ts'
import type { Schemas } from './schemas.ts'

const articleReadingProgressSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('scroll'), progress: ratioSchema, updatedAt: timestampSchema }),
  z.object({
    kind: z.literal('page'),
    pageIndex: nonnegativeIntegerSchema,
    pageCount: z.int().min(1),
    updatedAt: timestampSchema,
  }),
  z.object({
    kind: z.literal('chapter'),
    chapterIndex: nonnegativeIntegerSchema,
    chapterProgress: ratioSchema,
    bookProgress: ratioSchema,
    textOffset: nonnegativeIntegerSchema.optional(),
    updatedAt: timestampSchema,
  }),
])

const readerChatMessageSchema = z.object({
  id: idSchema,
  role: z.enum(['user', 'assistant']),
  content: boundedStringSchema,
  assistantId: idSchema.optional(),
  assistantProgress: assistantProgressShapeSchema.optional(),
  context: anyRecordSchema<ReaderQuestionContext>().optional(),
  createdAt: timestampSchema,
})

const readerChatSessionSchema = z.object({
  id: idSchema,
  articleId: idSchema,
  title: z.string().max(10_000).optional(),
  createdAt: timestampSchema,
  updatedAt: timestampSchema,
  messages: z.array(readerChatMessageSchema).max(100_000),
})

const readerChatStateSchema = z.object({
  articleId: idSchema,
  activeSessionId: idSchema,
  selectedAssistantId: idSchema.optional(),
  sessions: z.array(readerChatSessionSchema).max(10_000),
  createdAt: timestampSchema,
  updatedAt: timestampSchema,
})

const annotationIds = z.object({ articleId: idSchema, annotationId: idSchema })

// The key without a value removes the distillation, so a forgotten key must not pass for it.
const distillationWriteSchema = annotationIds
  .extend({
    distillation: distillationSchema.optional(),
    expectedDistillationUpdatedAt: timestampSchema.nullable(),
    updatedAt: timestampSchema.optional(),
  })
  .refine((input) => 'distillation' in input, { path: ['distillation'], message: 'The key must be present' })
  .transform((input) => ({ ...input, distillation: input.distillation }))

export const articleIpcInvokeSchemas: Schemas<ArticleChannels> = {
  'article:get': z.tuple([idSchema]),
  'article:get-for-reading': z.tuple([idSchema]),
  'article:get-cover': z.tuple([idSchema]),
  'article:get-site-icon': z.tuple([idSchema]),
  'article:list-library': z.tuple([
    z.object({
      source: z.enum(ARTICLE_SOURCE_TYPES),
      query: querySchema.optional(),
      page: positivePageSchema.optional(),
      pageSize: pageSizeSchema.optional(),
    }),
  ]),
  'article:delete': z.tuple([idSchema]),
  'article:delete-annotation': z.tuple([annotationIds]),
  'article:delete-comment': z.tuple([annotationIds.extend({ commentId: idSchema })]),
  'article:save-annotation': z.tuple([
    z.object({ articleId: idSchema, annotation: annotationSchema, updatedAt: timestampSchema.optional() }),
  ]),
  'article:save-annotation-color': z.tuple([
    annotationIds.extend({ color: z.string().trim().min(1).max(128), updatedAt: timestampSchema }),
  ]),
  'article:save-annotation-distillation': z.tuple([distillationWriteSchema]),
  'article:save-comment': z.tuple([
    annotationIds.extend({ comment: commentSchema, updatedAt: timestampSchema.optional() }),
  ]),
  'article:reading-progress': z.tuple([
    z.object({ articleId: idSchema, progress: articleReadingProgressSchema }),
  ]),
  'article:reader-chat-state': z.tuple([
    z.union([
      z.strictObject({ articleId: idSchema, selectedAssistantId: idSchema, initialSessionId: idSchema }),
      z.strictObject({ articleId: idSchema, readerChatState: readerChatStateSchema.optional() }),
    ]),
  ]),
  'article:update-metadata': z.tuple([
    z.object({
      articleId: idSchema,
      title: z.string().trim().min(1).max(1000),
      byline: z.string().trim().max(1000).optional(),
    }),
  ]),
}
