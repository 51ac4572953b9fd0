import { z } from 'zod'
import type { ProviderChannels } from '#ipc/provider.ts'
import { agentShapeSchema, providerPatchSchema } from './assistant-shapes.ts'
import { idSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const oneId = z.tuple([idSchema])
const oneDraft = z.tuple([providerPatchSchema])

export const providerDomainIpcInvokeSchemas: Schemas<ProviderChannels> = {
  'provider:save': oneDraft,
  'provider:delete': oneId,
  'provider:read-api-key': oneId,
  'provider:test': oneDraft,
  'provider:list-models': oneDraft,
  'provider:thinking-levels': oneDraft,
  'agent:save': z.tuple([agentShapeSchema.partial()]),
  'agent:delete': oneId,
}
