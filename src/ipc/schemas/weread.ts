import { z } from 'zod'
import type { WeReadChannels } from '#ipc/weread.ts'
import { WEREAD_STATS_MODES } from '#shared/sources/weread-stats.ts'
import { MAX_WEREAD_PASSAGE_LENGTH, WEREAD_OPEN_METHODS, WEREAD_SYNC_MODES } from '#shared/sources/weread.ts'
import { idSchema, nonnegativeIntegerSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const apiKey = z.string().max(4096).optional()
const length = z.number().min(0)

export const wereadIpcInvokeSchemas: Schemas<WeReadChannels> = {
  'weread:save-settings': z.tuple([
    z.object({
      apiKey,
      openMethod: z.enum(WEREAD_OPEN_METHODS).optional(),
      removeApiKey: z.boolean().optional(),
      syncMode: z.enum(WEREAD_SYNC_MODES).optional(),
    }),
  ]),
  'weread:test': z.tuple([apiKey]),
  'weread:sync-book': z.tuple([idSchema]),
  'weread:get-book': z.tuple([idSchema]),
  'weread:open': z.tuple([
    z.object({
      bookId: idSchema,
      chapterUid: nonnegativeIntegerSchema.optional(),
      range: z.string().min(1).max(256).optional(),
      text: z.string().min(1).max(MAX_WEREAD_PASSAGE_LENGTH).optional(),
      userVid: nonnegativeIntegerSchema.optional(),
    }),
  ]),
  'weread:set-reader-bounds': z.tuple([
    z
      .object({ x: z.number(), y: z.number(), width: length, height: length, compact: z.boolean() })
      .nullable(),
  ]),
  'weread:turn-reader-page': z.tuple([z.enum(['left', 'right'])]),
  'weread:query-reading-stats': z.tuple([
    z.object({ mode: z.enum(WEREAD_STATS_MODES), baseTime: nonnegativeIntegerSchema.optional() }),
  ]),
}
