import type { AssistantExecutionMode } from '#shared/settings-types.ts'
import type { AssistantExecutionStatus, AssistantExecutionTaskType } from './assistant-runtime-types.ts'

/** Cached input tokens are part of the input tokens. */
export interface AssistantExecutionUsage {
  inputTokens: number
  outputTokens: number
  reasoningTokens: number
  cachedInputTokens: number
  cacheWriteTokens: number
  totalTokens: number
}

export interface AssistantExecutionQuery {
  from: string
  to: string
  agentId?: string
  providerId?: string
  modelName?: string
  taskType?: AssistantExecutionTaskType
  status?: AssistantExecutionStatus | 'all'
  requestedMode?: AssistantExecutionMode
  effectiveMode?: AssistantExecutionMode
  limit?: number
}

export interface AssistantExecutionRunListItem {
  id: string
  createdAt: string
  agentId: string
  agentUsername?: string
  agentNickname?: string
  taskType: AssistantExecutionTaskType | 'unknown'
  requestedMode: AssistantExecutionMode | 'unknown'
  effectiveMode: AssistantExecutionMode | 'unknown'
  providerId: string
  providerName: string
  modelName: string
  status: AssistantExecutionStatus
  fallbackReason?: string
  usage: AssistantExecutionUsage
  /** Millionths of a US dollar. */
  estimatedCostMicros?: number
  currency?: string
  durationMs?: number
  stepCount: number
}

export interface AssistantExecutionTraceStep {
  stepIndex: number
  eventType: string
  toolName?: string
  latencyMs: number
  resultCount: number
  failureReason?: string
}

export interface AssistantExecutionRunDetail {
  id: string
  safeSteps: AssistantExecutionTraceStep[]
}

export interface AssistantExecutionTotals {
  runCount: number
  successCount: number
  fallbackCount: number
  errorCount: number
  usage: AssistantExecutionUsage
  estimatedCostMicros: number
  missingCostCount: number
  averageDurationMs?: number
}

export interface AssistantExecutionGroup extends AssistantExecutionTotals {
  key: string
  label: string
}

export interface AssistantExecutionSummary {
  totals: AssistantExecutionTotals
  byAgent: AssistantExecutionGroup[]
  byProviderModel: AssistantExecutionGroup[]
  byTaskType: AssistantExecutionGroup[]
  byMode: AssistantExecutionGroup[]
}
