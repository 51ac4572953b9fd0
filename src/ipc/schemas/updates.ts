import { z } from 'zod'
import type { UpdateChannels } from '#ipc/updates.ts'
import { uiLanguages } from '#shared/settings-types.ts'
import type { Schemas } from './schemas.ts'

export const updateIpcInvokeSchemas: Schemas<UpdateChannels> = {
  'updates:simulate-available': z.tuple([z.enum(['manual', 'auto']).default('manual')]),
  'release-notes:get': z.tuple([
    z.object({
      version: z.string().min(1).max(128),
      source: z.enum(['local', 'remote']),
      language: z.enum(uiLanguages).optional(),
    }),
  ]),
}
