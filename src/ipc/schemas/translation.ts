import { z } from 'zod'
import { MAX_TRANSLATION_REQUEST_BLOCKS } from '#shared/sources/translation.ts'
import { idSchema } from './scalars.ts'

const blockIdSchema = z.string().min(1).max(160)
const blockTextSchema = z.string().min(1).max(100_000)

export const translationScopeSchema = z.object({
  articleId: idSchema,
  sourceId: idSchema.optional(),
  targetLanguage: z.string().min(1).max(80).optional(),
})

export const articleTranslationRequestSchema = translationScopeSchema.extend({
  force: z.boolean().optional(),
  sourceBlocks: z
    .array(z.object({ id: blockIdSchema, text: blockTextSchema, written: blockTextSchema.optional() }))
    .max(MAX_TRANSLATION_REQUEST_BLOCKS)
    .optional(),
  sourceBlockIds: z.array(blockIdSchema).optional(),
})
