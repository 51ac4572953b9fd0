import type { StoreDatabase } from '#main/db/connection.ts'
import { assistantExecutionRuns } from '#main/db/schema.ts'
import { estimateAssistantRunCostMicros, type PricedProvider } from './run-cost.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { AssistantExecutionUsage } from '#shared/agents/assistant-executions.ts'
import type {
  AssistantExecutionStatus,
  AssistantExecutionTaskType,
} from '#shared/agents/assistant-runtime-types.ts'
import { makeId } from '#shared/ids.ts'
import type { AssistantExecutionMode } from '#shared/settings-types.ts'

export interface AssistantExecutionRunInput {
  agent: Pick<Agent, 'id' | 'username' | 'nickname'>
  provider: PricedProvider & { id: string }
  taskType: AssistantExecutionTaskType
  requestedMode: AssistantExecutionMode
  effectiveMode: AssistantExecutionMode
  status: AssistantExecutionStatus
  fallbackReason?: string
  usage?: Partial<AssistantExecutionUsage>
  durationMs?: number
  stepCount?: number
  traceJson?: unknown
  now?: string
}

export function insertAssistantExecutionRun(db: StoreDatabase, input: AssistantExecutionRunInput): void {
  const { agent, provider, usage, now, ...run } = input
  const estimatedCostMicros = estimateAssistantRunCostMicros(db, provider, usage)
  db.insert(assistantExecutionRuns)
    .values({
      ...run,
      ...usage,
      id: makeId('assistant_run'),
      createdAt: now ?? new Date().toISOString(),
      agentId: agent.id,
      agentUsername: agent.username,
      agentNickname: agent.nickname,
      providerId: provider.id,
      providerName: provider.name,
      modelName: provider.modelName,
      fallbackReason: run.fallbackReason || null,
      estimatedCostMicros,
      currency: estimatedCostMicros === null ? null : 'USD',
    })
    .run()
}
