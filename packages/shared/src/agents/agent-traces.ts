import type { AssistantRuntimeTaskType } from './assistant-runtime-types.ts'

export type AgentRuntimeStatus = 'final' | 'fallback'

export interface AgentRuntimeTraceDecision {
  annotationId: string
  retention: 'kept' | 'filtered'
  runtimeStatus?: AgentRuntimeStatus
  actionType?: string
  failureReason?: string
}

/** One line of the trace log. */
export interface AgentRuntimeTraceEntry {
  id: string
  at: string
  taskType: AssistantRuntimeTaskType
  agentId: string
  articleId: string
  runtimeStatus: AgentRuntimeStatus
  stepCount: number
  finalActionType?: string
  failureReason?: string
  repairUsed?: boolean
  annotationCount?: number
  decisionCount?: number
  filteredCount?: number
  fallbackCount?: number
  trace?: unknown
  decisions?: AgentRuntimeTraceDecision[]
}

export interface AgentTraceListQuery {
  taskType?: AssistantRuntimeTaskType | 'all'
  /** Only lists traces whose agent id contains this text. `articleId` works in the same way. */
  agentId?: string
  articleId?: string
  failureOnly?: boolean
  limit?: number
}
