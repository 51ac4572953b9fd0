import { inArray, sql, type Column, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { assistantExecutionRuns as runs } from '#main/db/schema.ts'
import type {
  AssistantExecutionGroup,
  AssistantExecutionQuery,
  AssistantExecutionSummary,
  AssistantExecutionTotals,
} from '#shared/agents/assistant-executions.ts'
import { assistantExecutionTaskTypes } from '#shared/agents/assistant-runtime-types.ts'
import { assistantExecutionModes } from '#shared/settings-types.ts'
import { assistantExecutionWhere } from './execution-queries.ts'

const sum = (value: SQLWrapper) => sql<number>`coalesce(sum(${value}), 0)`
const knownOrUnknown = (column: Column, known: readonly string[]) =>
  sql<string>`iif(${inArray(column, known)}, ${column}, 'unknown')`

const billedTokens = sql.join(
  [runs.inputTokens, runs.outputTokens, runs.reasoningTokens, runs.cacheWriteTokens].map(
    (column) => sql`coalesce(${column}, 0)`,
  ),
  sql` + `,
)

const aggregates = {
  runCount: sql<number>`count(*)`,
  successCount: sum(sql`${runs.status} = 'success'`),
  fallbackCount: sum(sql`${runs.status} = 'fallback'`),
  errorCount: sum(sql`${runs.status} = 'error'`),
  usage: {
    inputTokens: sum(runs.inputTokens),
    outputTokens: sum(runs.outputTokens),
    reasoningTokens: sum(runs.reasoningTokens),
    cachedInputTokens: sum(runs.cachedInputTokens),
    cacheWriteTokens: sum(runs.cacheWriteTokens),
    totalTokens: sum(sql`coalesce(${runs.totalTokens}, ${billedTokens})`),
  },
  estimatedCostMicros: sum(runs.estimatedCostMicros),
  missingCostCount: sum(sql`${runs.estimatedCostMicros} is null`),
  averageDurationMs: sql<number | null>`round(avg(${runs.durationMs}))`,
}

const agentGroupLabel = sql`coalesce(nullif(${runs.agentNickname}, ''), '@' || nullif(${runs.agentUsername}, ''), ${runs.agentId})`

export function summarizeAssistantExecutions(
  db: StoreDatabase,
  query: AssistantExecutionQuery,
): AssistantExecutionSummary {
  const where = assistantExecutionWhere(query)

  function groups(key: SQL<string>, label: SQL = key): AssistantExecutionGroup[] {
    // A group carries the label of its latest run: the greatest of time and label joined.
    const datedLabel = sql<string>`max(${runs.createdAt} || char(31) || ${label})`
    return db
      .select({ key, label: datedLabel, ...aggregates })
      .from(runs)
      .where(where)
      .groupBy(sql`1`)
      .all()
      .map(({ key, label, ...totals }) => ({
        key,
        label: label.slice(label.indexOf('\u001f') + 1),
        ...totalsFromAggregate(totals),
      }))
      .toSorted((a, b) => b.estimatedCostMicros - a.estimatedCostMicros)
  }

  const [totals] = db.select(aggregates).from(runs).where(where).all()
  if (!totals) throw new Error('An aggregate without groups gave no row')
  return {
    totals: totalsFromAggregate(totals),
    byAgent: groups(sql`${runs.agentId}`, agentGroupLabel),
    byProviderModel: groups(
      sql`${runs.providerId} || ':' || ${runs.modelName}`,
      sql`${runs.providerName} || ' / ' || ${runs.modelName}`,
    ),
    byTaskType: groups(knownOrUnknown(runs.taskType, assistantExecutionTaskTypes)),
    byMode: groups(knownOrUnknown(runs.effectiveMode, assistantExecutionModes)),
  }
}

function totalsFromAggregate({
  averageDurationMs,
  ...totals
}: Omit<AssistantExecutionTotals, 'averageDurationMs'> & {
  averageDurationMs: number | null
}): AssistantExecutionTotals {
  return averageDurationMs === null ? totals : { ...totals, averageDurationMs }
}
