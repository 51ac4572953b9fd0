import type { AgentRuntimeTraceEntry, AgentTraceListQuery } from '#shared/agents/agent-traces.ts'
import type {
  AssistantExecutionQuery,
  AssistantExecutionRunDetail,
  AssistantExecutionRunListItem,
  AssistantExecutionSummary,
} from '#shared/agents/assistant-executions.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface DiagnosticsChannels {
  'agent-trace:path': () => string
  'agent-trace:list': (query?: AgentTraceListQuery) => AgentRuntimeTraceEntry[]
  'agent-trace:clear': () => void
  'assistant-executions:list': (query: AssistantExecutionQuery) => AssistantExecutionRunListItem[]
  'assistant-executions:detail': (runId: string) => AssistantExecutionRunDetail | null
  'assistant-executions:summary': (query: AssistantExecutionQuery) => AssistantExecutionSummary
}

const traces = { roles: mainOnly, validation: noArgs, databaseIndependent: true } as const
const executions = { roles: mainOnly, validation: 'schema' } as const

export const diagnosticsIpcInvokeDescriptors = {
  'agent-trace:path': { ...traces, route: ['diagnostics', 'agentTraces', 'getPath'] },
  'agent-trace:list': { ...traces, route: ['diagnostics', 'agentTraces', 'list'], validation: 'schema' },
  'agent-trace:clear': { ...traces, route: ['diagnostics', 'agentTraces', 'clear'] },
  'assistant-executions:list': { ...executions, route: ['diagnostics', 'assistantExecutions', 'list'] },
  'assistant-executions:detail': {
    ...executions,
    route: ['diagnostics', 'assistantExecutions', 'getDetail'],
  },
  'assistant-executions:summary': {
    ...executions,
    route: ['diagnostics', 'assistantExecutions', 'summarize'],
  },
} as const satisfies Descriptors<DiagnosticsChannels>
