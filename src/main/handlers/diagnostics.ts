import { lazy } from '#main/app/lazy.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'

const traces = lazy(() => import('#main/assistants/sessions/agent-traces.ts'))
const executions = lazy(() => import('#main/store/store-assistant-executions.ts'))

export function registerDiagnosticsIpc({ handleDesktopIpc }: DesktopIpcHandlerContext): void {
  handleDesktopIpc('agent-trace:path', async () => (await traces()).getAgentRuntimeTracePath())
  handleDesktopIpc('agent-trace:list', async (_sender, query) =>
    (await traces()).readAgentRuntimeTraces(query),
  )
  handleDesktopIpc('agent-trace:clear', async () => (await traces()).clearAgentRuntimeTraces())

  handleDesktopIpc('assistant-executions:list', async (_sender, query) =>
    (await executions()).queryAssistantExecutionRuns(query),
  )
  handleDesktopIpc('assistant-executions:detail', async (_sender, runId) =>
    (await executions()).queryAssistantExecutionRunDetail(runId),
  )
  handleDesktopIpc('assistant-executions:summary', async (_sender, query) =>
    (await executions()).queryAssistantExecutionSummary(query),
  )
}
