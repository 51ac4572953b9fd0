import { z } from 'zod'
import { dataPathKinds, type DataChannels } from '#ipc/data.ts'
import type { Schemas } from './schemas.ts'

export const dataIpcInvokeSchemas: Schemas<DataChannels> = {
  'data:open-path': z.tuple([z.enum(dataPathKinds)]),
}
