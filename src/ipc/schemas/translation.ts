import { z } from 'zod'
import type { TranslationChannels } from '#ipc/translation.ts'
import { MAX_TRANSLATION_REQUEST_BLOCKS } from '#shared/sources/translation.ts'
import { idSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const blockIdSchema = z.string().min(1).max(160)

const scopeSchema = z.object({
  articleId: idSchema,
  sourceId: idSchema.optional(),
  targetLanguage: z.string().min(1).max(80).optional(),
})

const articleTranslationRequestSchema = scopeSchema.extend({
  force: z.boolean().optional(),
  sourceBlocks: z
    .array(z.object({ id: blockIdSchema, text: z.string().min(1).max(100_000) }))
    .max(MAX_TRANSLATION_REQUEST_BLOCKS)
    .optional(),
  sourceBlockIds: z.array(blockIdSchema).optional(),
})

export const translationIpcInvokeSchemas: Schemas<TranslationChannels> = {
  'article-translation:get-current': z.tuple([articleTranslationRequestSchema]),
  'article-translation:translate': z.tuple([articleTranslationRequestSchema]),
  'article-translation:delete-current': z.tuple([scopeSchema]),
}
