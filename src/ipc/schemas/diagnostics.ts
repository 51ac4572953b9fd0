import { z } from 'zod'
import type { DiagnosticsChannels } from '#ipc/diagnostics.ts'
import { assistantRuntimeTaskTypes } from '#shared/agents/assistant-runtime-types.ts'
import { assistantExecutionQuerySchema } from './assistant-shapes.ts'
import { idSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const traceQuerySchema = z
  .object({
    taskType: z.enum([...assistantRuntimeTaskTypes, 'all']),
    agentId: idSchema,
    articleId: idSchema,
    failureOnly: z.boolean(),
    limit: z.int().min(1).max(10_000),
  })
  .partial()

export const diagnosticsIpcInvokeSchemas: Schemas<DiagnosticsChannels> = {
  'agent-trace:list': z.tuple([traceQuerySchema.optional()]),
  'assistant-executions:list': z.tuple([assistantExecutionQuerySchema]),
  'assistant-executions:detail': z.tuple([idSchema]),
  'assistant-executions:summary': z.tuple([assistantExecutionQuerySchema]),
}
