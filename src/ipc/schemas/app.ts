import { z } from 'zod'
import type { AppChannels } from '#ipc/app.ts'
import { anyRecordSchema, nonnegativeIntegerSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const sideSchema = z.int().min(1).max(16_384)

export const appIpcInvokeSchemas: Schemas<AppChannels> = {
  'app:capture-region': z.tuple([
    z.object({
      x: nonnegativeIntegerSchema,
      y: nonnegativeIntegerSchema,
      width: sideSchema,
      height: sideSchema,
    }),
  ]),
  'app:save-markdown-file': z.tuple([
    z.object({ defaultFileName: z.string().trim().min(1).max(255), content: z.string().max(10_000_000) }),
  ]),
  'performance:timing': z.tuple([
    z.object({ event: z.string().min(1).max(256), data: anyRecordSchema().optional() }),
  ]),
  'url:open': z.tuple([z.string().min(1).max(4096)]),
}
