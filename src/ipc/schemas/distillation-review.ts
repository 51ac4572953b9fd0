import { z } from 'zod'
import {
  agentKinds,
  agentReadingIntents,
  annotationDensities,
  annotationTypes,
} from '#shared/agents/agents.ts'
import { uiLanguages } from '#shared/settings-types.ts'
import { textAnchorShapeSchema } from './annotations.ts'
import { MAX_ARTICLE_TEXT_LENGTH, MAX_INDEX_LIST_LENGTH } from './payload-limits.ts'
import {
  avatarSchema,
  boundedStringSchema as shortText,
  colorSchema,
  idSchema,
  nonnegativeIntegerSchema as offset,
} from './scalars.ts'

const MAX_ROSTER_LENGTH = 100

const longText = z.string().max(MAX_ARTICLE_TEXT_LENGTH)
const timestamp = z.string().max(64)
const address = z.string().max(4096)
const readingIntent = z.enum(agentReadingIntents).optional()
const indexList = <Entry extends z.ZodType>(entry: Entry) => z.array(entry).max(MAX_INDEX_LIST_LENGTH)

// A `looseObject` keeps undeclared keys. They reach the handler unchecked.
const authorLook = z.looseObject({
  username: idSchema,
  nickname: shortText.optional(),
  avatar: avatarSchema.optional(),
  annotationColor: colorSchema.optional(),
})

const author = z.discriminatedUnion('kind', [
  authorLook.extend({ kind: z.literal('agent'), agentId: idSchema }),
  authorLook.extend({ kind: z.literal('user'), userId: idSchema.optional() }),
])

const comment = z.looseObject({
  id: idSchema,
  author,
  content: longText,
  createdAt: timestamp,
  replyTo: idSchema.optional(),
  readingIntent,
  pending: z.boolean().optional(),
})

const annotation = z.looseObject({
  id: idSchema,
  anchor: textAnchorShapeSchema.extend({ quoteHash: idSchema.optional() }).loose(),
  author,
  annotationType: z.enum(annotationTypes).optional(),
  color: colorSchema,
  readingIntent,
  comments: indexList(comment),
  createdAt: timestamp,
  updatedAt: timestamp,
})

const indexEntry = z.looseObject({
  id: idSchema,
  textStart: offset,
  textEnd: offset,
  textLength: offset,
  previewStart: shortText,
  previewEnd: shortText,
})

const ebookIndex = z.looseObject({
  version: z.literal(1),
  articleId: idSchema,
  textLength: offset,
  chapters: indexList(
    indexEntry.extend({
      title: shortText,
      indexInBook: offset,
      href: address.optional(),
      segmentIds: indexList(idSchema),
      paragraphIds: indexList(idSchema),
    }),
  ),
  segments: indexList(
    indexEntry.extend({ chapterId: idSchema, indexInChapter: offset, paragraphIds: indexList(idSchema) }),
  ),
  paragraphs: indexList(
    indexEntry.extend({
      chapterId: idSchema,
      segmentId: idSchema,
      indexInChapter: offset,
      indexInSegment: offset,
    }),
  ),
})

const publicAgent = z.looseObject({
  id: idSchema,
  kind: z.enum(agentKinds),
  enabled: z.boolean(),
  nickname: shortText,
  username: idSchema,
  avatar: avatarSchema,
  annotationColor: colorSchema,
  annotationDensity: z.enum(annotationDensities),
  temperature: z.number(),
  personalityName: shortText,
})

export const distillationReviewPayloadSchema = z.looseObject({
  agentId: idSchema.optional(),
  agentUsername: idSchema,
  uiLanguage: z.enum(uiLanguages).optional(),
  readingIntent,
  instruction: longText.optional(),
  agentRoster: z.array(publicAgent).max(MAX_ROSTER_LENGTH).optional(),
  article: z.looseObject({
    id: idSchema.optional(),
    title: shortText,
    url: longText,
    text: longText,
    ebookIndex: ebookIndex.optional(),
  }),
  responseMode: z.literal('distillation_review').optional(),
  distillationReviewMode: z.enum(['review', 'organize_discussion']).optional(),
  distillationDraft: longText.optional(),
  distillationReviewRequest: longText.optional(),
  distillationReviewTranscript: longText.optional(),
  reviewTargetCommentId: idSchema.optional(),
  allowDisabledAgentForRule: z.boolean().optional(),
  annotation,
  userComment: comment,
  reviewMessageId: idSchema.optional(),
})

export type DistillationReviewStreamRequest = z.output<typeof distillationReviewPayloadSchema>
