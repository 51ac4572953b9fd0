import type { WritableDatabase } from '#main/db/handle.ts'
import { insertRow, storedJson } from '#main/db/rows.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { AssistantExecutionUsage } from '#shared/agents/assistant-executions.ts'
import type {
  AssistantExecutionStatus,
  AssistantExecutionTaskType,
} from '#shared/agents/assistant-runtime-types.ts'
import { makeId } from '#shared/ids.ts'
import type { AssistantExecutionMode } from '#shared/settings-types.ts'
import { estimateAssistantRunCostMicros, type PricedProvider } from './run-cost.ts'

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

export function insertAssistantExecutionRun(db: WritableDatabase, input: AssistantExecutionRunInput): void {
  const { agent, provider, usage } = input
  const estimatedCostMicros = estimateAssistantRunCostMicros(db, provider, usage)
  insertRow(db, 'assistant_execution_runs', {
    id: makeId('assistant_run'),
    created_at: input.now ?? new Date().toISOString(),
    agent_id: agent.id,
    agent_username: agent.username,
    agent_nickname: agent.nickname,
    task_type: input.taskType,
    requested_mode: input.requestedMode,
    effective_mode: input.effectiveMode,
    provider_id: provider.id,
    provider_name: provider.name,
    model_name: provider.modelName,
    status: input.status,
    fallback_reason: input.fallbackReason || null,
    input_tokens: usage?.inputTokens,
    output_tokens: usage?.outputTokens,
    reasoning_tokens: usage?.reasoningTokens,
    cached_input_tokens: usage?.cachedInputTokens,
    cache_write_tokens: usage?.cacheWriteTokens,
    total_tokens: usage?.totalTokens,
    estimated_cost_micros: estimatedCostMicros,
    currency: estimatedCostMicros === null ? null : 'USD',
    duration_ms: input.durationMs,
    step_count: input.stepCount,
    trace_json: storedJson(input.traceJson),
  })
}
