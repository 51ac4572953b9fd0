import type { AgentRuntimeTraceEntry } from '#shared/agents/agent-traces.ts'
import type {
  AssistantExecutionRunDetail,
  AssistantExecutionRunListItem,
  AssistantExecutionSummary,
} from '#shared/agents/assistant-executions.ts'
import { mainOnly, reply, type Channels } from './channel.ts'

const request = { roles: mainOnly, databaseIndependent: true } as const

export const diagnosticsChannels = {
  'agent-trace:path': {
    method: 'diagnostics.agentTraces.getPath',
    ...request,
    reply: reply<string>(),
  },
  'agent-trace:list': {
    method: 'diagnostics.agentTraces.list',
    ...request,
    args: ({ traceQuerySchema }) => [traceQuerySchema.optional()],
    reply: reply<AgentRuntimeTraceEntry[]>(),
  },
  'agent-trace:clear': {
    method: 'diagnostics.agentTraces.clear',
    ...request,
    reply: reply<void>(),
  },
  'assistant-executions:list': {
    method: 'diagnostics.assistantExecutions.list',
    roles: mainOnly,
    args: ({ assistantExecutionQuerySchema }) => [assistantExecutionQuerySchema],
    reply: reply<AssistantExecutionRunListItem[]>(),
  },
  'assistant-executions:detail': {
    method: 'diagnostics.assistantExecutions.getDetail',
    roles: mainOnly,
    args: ({ idSchema }) => [idSchema],
    reply: reply<AssistantExecutionRunDetail | null>(),
  },
  'assistant-executions:summary': {
    method: 'diagnostics.assistantExecutions.summarize',
    roles: mainOnly,
    args: ({ assistantExecutionQuerySchema }) => [assistantExecutionQuerySchema],
    reply: reply<AssistantExecutionSummary>(),
  },
} as const satisfies Channels
