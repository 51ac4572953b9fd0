import { diagnosticsChannels } from '#ipc/diagnostics.ts'
import { lazy } from '#main/app/lazy.ts'
import type { Handlers } from '#main/ipc/requests.ts'

const traces = lazy(() => import('#main/assistants/sessions/agent-traces.ts'))
const executions = lazy(() => import('#main/store/agents/execution-queries.ts'))
const summaries = lazy(() => import('#main/store/agents/execution-summary.ts'))

export function diagnosticsHandlers(): Handlers<typeof diagnosticsChannels> {
  return {
    'agent-trace:path': async () => (await traces()).getAgentRuntimeTracePath(),
    'agent-trace:list': async (_request, query) => (await traces()).readAgentRuntimeTraces(query),
    'agent-trace:clear': async () => (await traces()).clearAgentRuntimeTraces(),
    'assistant-executions:list': async ({ db }, query) =>
      (await executions()).listAssistantExecutionRuns(db, query),
    'assistant-executions:detail': async ({ db }, runId) =>
      (await executions()).getAssistantExecutionRunDetail(db, runId),
    'assistant-executions:summary': async ({ db }, query) =>
      (await summaries()).summarizeAssistantExecutions(db, query),
  }
}
