import { z } from 'zod'
import type { AssistantChannels } from '#ipc/assistant.ts'
import { articleTextSnapshotSchema, assistantChannelSchema } from './assistant-shapes.ts'
import { idSchema, nonnegativeIntegerSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const placeSchema = z.object({ articleId: idSchema, channel: assistantChannelSchema })

export const assistantIpcInvokeSchemas: Schemas<AssistantChannels> = {
  'assistant:save-article-text': z.tuple([
    z.object({ articleId: idSchema, snapshot: articleTextSnapshotSchema }),
  ]),
  'assistant:has-article-text': z.tuple([idSchema]),
  'assistant:deliver': z.tuple([
    placeSchema.extend({
      agentId: idSchema,
      triggerId: idSchema,
      instruction: z.string().max(8192).optional(),
      reviewTargetCommentId: idSchema.optional(),
      allowDisabledAgentForRule: z.boolean().optional(),
    }),
  ]),
  'assistant:cancel': z.tuple([placeSchema.extend({ runKey: idSchema.optional() })]),
  'assistant:runs': z.tuple([idSchema]),
  'assistant:reveal-passage': z.tuple([
    z
      .object({ articleId: idSchema, start: nonnegativeIntegerSchema, end: nonnegativeIntegerSchema })
      .refine(({ start, end }) => end > start, 'Expected the end after the start'),
  ]),
}
