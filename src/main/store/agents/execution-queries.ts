import { and, between, desc, eq, getTableColumns, type SQL } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { assistantExecutionRuns as runs } from '#main/db/schema.ts'
import type {
  AssistantExecutionQuery,
  AssistantExecutionRunDetail,
  AssistantExecutionRunListItem,
  AssistantExecutionTraceStep,
} from '#shared/agents/assistant-executions.ts'
import {
  assistantExecutionStatuses,
  assistantExecutionTaskTypes,
} from '#shared/agents/assistant-runtime-types.ts'
import { definedFields } from '#shared/defined-fields.ts'
import {
  finiteNumberFieldOrZero,
  isRecord,
  memberOf,
  recordField,
  trimmedStringField,
} from '#shared/runtime-guards.ts'
import { assistantExecutionModes } from '#shared/settings-types.ts'

const { traceJson, ...listColumns } = getTableColumns(runs)
const exactFilters = [
  'agentId',
  'providerId',
  'modelName',
  'taskType',
  'requestedMode',
  'effectiveMode',
] as const

export function assistantExecutionWhere(query: AssistantExecutionQuery): SQL | undefined {
  return and(
    between(runs.createdAt, query.from, query.to),
    ...exactFilters.map((field) => (query[field] ? eq(runs[field], query[field]) : undefined)),
    query.status && query.status !== 'all' ? eq(runs.status, query.status) : undefined,
  )
}

/** The newest runs first: 200 of them unless the query says otherwise, and never more than 500. */
export function listAssistantExecutionRuns(
  db: StoreDatabase,
  query: AssistantExecutionQuery,
): AssistantExecutionRunListItem[] {
  return db
    .select(listColumns)
    .from(runs)
    .where(assistantExecutionWhere(query))
    .orderBy(desc(runs.createdAt))
    .limit(Math.min(query.limit ?? 200, 500))
    .all()
    .map(rowToListItem)
}

/** A trace may quote what the reader wrote: only the figures and names of its steps leave the store. */
export function getAssistantExecutionRunDetail(
  db: StoreDatabase,
  id: string,
): AssistantExecutionRunDetail | null {
  const row = db.select({ traceJson }).from(runs).where(eq(runs.id, id)).get()
  if (!row) return null
  const steps = recordField(row.traceJson, 'steps')
  return { id, safeSteps: Array.isArray(steps) ? steps.filter(isRecord).map(safeTraceStep) : [] }
}

function safeTraceStep(step: Record<string, unknown>): AssistantExecutionTraceStep {
  return definedFields<AssistantExecutionTraceStep>({
    stepIndex: finiteNumberFieldOrZero(step.stepIndex),
    eventType: trimmedStringField(step.eventType) || 'unknown',
    toolName: trimmedStringField(step.toolName) || undefined,
    latencyMs: finiteNumberFieldOrZero(step.latencyMs),
    resultCount: finiteNumberFieldOrZero(step.resultCount),
    failureReason: trimmedStringField(step.failureReason) || undefined,
  })
}

function rowToListItem(row: Omit<typeof runs.$inferSelect, 'traceJson'>): AssistantExecutionRunListItem {
  const inputTokens = row.inputTokens ?? 0
  const outputTokens = row.outputTokens ?? 0
  const reasoningTokens = row.reasoningTokens ?? 0
  const cacheWriteTokens = row.cacheWriteTokens ?? 0
  return definedFields<AssistantExecutionRunListItem>({
    id: row.id,
    createdAt: row.createdAt,
    agentId: row.agentId,
    agentUsername: row.agentUsername || undefined,
    agentNickname: row.agentNickname || undefined,
    taskType: memberOf(assistantExecutionTaskTypes, row.taskType) ?? 'unknown',
    requestedMode: memberOf(assistantExecutionModes, row.requestedMode) ?? 'unknown',
    effectiveMode: memberOf(assistantExecutionModes, row.effectiveMode) ?? 'unknown',
    providerId: row.providerId,
    providerName: row.providerName,
    modelName: row.modelName,
    status: memberOf(assistantExecutionStatuses, row.status) ?? 'success',
    fallbackReason: row.fallbackReason || undefined,
    usage: {
      inputTokens,
      outputTokens,
      reasoningTokens,
      cachedInputTokens: row.cachedInputTokens ?? 0,
      cacheWriteTokens,
      totalTokens: row.totalTokens || inputTokens + outputTokens + reasoningTokens + cacheWriteTokens,
    },
    estimatedCostMicros: row.estimatedCostMicros ?? undefined,
    currency: row.currency || undefined,
    durationMs: row.durationMs ?? undefined,
    stepCount: row.stepCount,
  })
}
