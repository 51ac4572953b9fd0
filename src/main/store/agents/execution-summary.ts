import type { ReadableDatabase } from '#main/db/handle.ts'
import type {
  AssistantExecutionGroup,
  AssistantExecutionQuery,
  AssistantExecutionSummary,
  AssistantExecutionTotals,
} from '#shared/agents/assistant-executions.ts'
import { assistantExecutionTaskTypes } from '#shared/agents/assistant-runtime-types.ts'
import { assistantExecutionModes } from '#shared/settings-types.ts'
import { assistantExecutionWhere, totalTokens } from './execution-queries.ts'

type TotalsRow = Omit<AssistantExecutionTotals, 'usage' | 'averageDurationMs'> &
  AssistantExecutionTotals['usage'] & { averageDurationMs: number | null }

const sum = (value: string) => `coalesce(sum(${value}), 0)`
const knownOrUnknown = (column: string, known: readonly string[]) =>
  `iif(${column} in (${known.map((value) => `'${value}'`).join()}), ${column}, 'unknown')`

const aggregates = `
  count(*) as runCount,
  ${sum(`status = 'success'`)} as successCount,
  ${sum(`status = 'fallback'`)} as fallbackCount,
  ${sum(`status = 'error'`)} as errorCount,
  ${sum('input_tokens')} as inputTokens,
  ${sum('output_tokens')} as outputTokens,
  ${sum('reasoning_tokens')} as reasoningTokens,
  ${sum('cached_input_tokens')} as cachedInputTokens,
  ${sum('cache_write_tokens')} as cacheWriteTokens,
  ${sum(totalTokens)} as totalTokens,
  ${sum('estimated_cost_micros')} as estimatedCostMicros,
  ${sum('estimated_cost_micros is null')} as missingCostCount,
  round(avg(duration_ms)) as averageDurationMs`

const agentLabel = `coalesce(nullif(agent_nickname, ''), '@' || nullif(agent_username, ''), agent_id)`

export function summarizeAssistantExecutions(
  db: ReadableDatabase,
  query: AssistantExecutionQuery,
): AssistantExecutionSummary {
  const runs = `from assistant_execution_runs ${assistantExecutionWhere(query)}`

  /** Groups the runs by `key`, most expensive first. A group has the label of its latest run. */
  function groupRuns(key: string, label = key): AssistantExecutionGroup[] {
    // With `max`, SQLite takes the label from the run that has this maximum.
    const rows = db.all<TotalsRow & { key: string; label: string }>(
      `select ${key} as key, ${label} as label, max(created_at) as latestRunAt, ${aggregates} ${runs} group by 1`,
      query,
    )
    return rows
      .map((row) => ({ key: row.key, label: row.label, ...rowToTotals(row) }))
      .toSorted((a, b) => b.estimatedCostMicros - a.estimatedCostMicros)
  }

  const totals = db.get<TotalsRow>(`select ${aggregates} ${runs}`, query)
  if (!totals) throw new Error('An aggregate without groups gave no row')
  return {
    totals: rowToTotals(totals),
    byAgent: groupRuns('agent_id', agentLabel),
    byProviderModel: groupRuns(`provider_id || ':' || model_name`, `provider_name || ' / ' || model_name`),
    byTaskType: groupRuns(knownOrUnknown('task_type', assistantExecutionTaskTypes)),
    byMode: groupRuns(knownOrUnknown('effective_mode', assistantExecutionModes)),
  }
}

function rowToTotals(row: TotalsRow): AssistantExecutionTotals {
  return {
    runCount: row.runCount,
    successCount: row.successCount,
    fallbackCount: row.fallbackCount,
    errorCount: row.errorCount,
    usage: {
      inputTokens: row.inputTokens,
      outputTokens: row.outputTokens,
      reasoningTokens: row.reasoningTokens,
      cachedInputTokens: row.cachedInputTokens,
      cacheWriteTokens: row.cacheWriteTokens,
      totalTokens: row.totalTokens,
    },
    estimatedCostMicros: row.estimatedCostMicros,
    missingCostCount: row.missingCostCount,
    ...(row.averageDurationMs !== null && { averageDurationMs: row.averageDurationMs }),
  }
}
