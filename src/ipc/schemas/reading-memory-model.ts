import { z } from 'zod'
import type { ReadingMemoryModelChannels } from '#ipc/reading-memory-model.ts'
import { readingMemoryModelSourceIds } from '#shared/reading-memory-model.ts'
import type { Schemas } from './schemas.ts'

export const readingMemoryModelIpcInvokeSchemas: Schemas<ReadingMemoryModelChannels> = {
  'reading-memory:model:download': z.tuple([z.enum(readingMemoryModelSourceIds)]),
}
