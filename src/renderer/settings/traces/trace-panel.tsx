import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { failureText } from '#renderer/app/state/system-failure.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { DiagnosticsStatus } from '#renderer/common/diagnostics/diagnostics-status.tsx'
import { emptyTotals } from '#renderer/common/diagnostics/executions.ts'
import {
  formatCost,
  formatDuration,
  formatNumber,
  formatTokens,
} from '#renderer/common/diagnostics/format.ts'
import { FigureCards } from '#renderer/common/figure-cards.tsx'
import { SettingsPage } from '#renderer/settings/kit/settings-kit.tsx'
import type { Agent } from '#shared/agents/agents.ts'
import type {
  AssistantExecutionQuery,
  AssistantExecutionTotals,
} from '#shared/agents/assistant-executions.ts'
import type { Provider } from '#shared/providers.ts'
import { defaultFilters, queryInput } from './trace-filters.ts'
import { TraceRun } from './trace-run.tsx'
import { DiagnosticsToolbar } from './trace-toolbar.tsx'
import './traces.css'

interface AiTraceSettingsPanelProps {
  agents: readonly Agent[]
  providers: readonly Provider[]
}

const runsKey = (query: AssistantExecutionQuery) => ['diagnostics', 'assistantExecutions', query]

async function readRuns(query: AssistantExecutionQuery) {
  const { list, summarize } = getDesktopApi().diagnostics.assistantExecutions
  const [runs, { totals }] = await Promise.all([list(query), summarize(query)])
  return { runs, totals }
}

export function AiTraceSettingsPanel({ agents, providers }: AiTraceSettingsPanelProps) {
  const { t } = useTexts()
  const queryClient = useQueryClient()
  const [filters, setFilters] = useState(defaultFilters)
  const [query, setQuery] = useState(() => queryInput(filters))
  const [expandedId, setExpandedId] = useState('')
  const { data, error, isFetching } = useQuery({ queryKey: runsKey(query), queryFn: () => readRuns(query) })
  const { runs = [], totals = emptyTotals } = data ?? {}

  function submit() {
    const next = queryInput(filters)
    setQuery(next)
    void queryClient.refetchQueries({ queryKey: runsKey(next), exact: true })
  }

  return (
    <SettingsPage trail={[t('diagnostics.traceTitle')]} description={t('diagnostics.traceDescription')}>
      <div className="trace-panel">
        <DiagnosticsToolbar
          filters={filters}
          choices={{ agents, providers, runs }}
          busy={isFetching}
          onChange={setFilters}
          onRefresh={submit}
        />
        <DiagnosticsSummaryCards totals={totals} />
        {error && (
          <DiagnosticsStatus
            status="error"
            message={failureText(error, t('diagnostics.traceReadFailed'))}
            onRetry={submit}
          />
        )}
        {!error && !isFetching && runs.length === 0 && (
          <DiagnosticsStatus message={t('diagnostics.noRuns')} />
        )}
        {runs.length > 0 && (
          <ul className="trace-runs" aria-label={t('diagnostics.runList')}>
            {runs.map((run) => (
              <TraceRun
                key={run.id}
                run={run}
                agent={agents.find(({ id }) => id === run.agentId)}
                expanded={run.id === expandedId}
                onToggle={() => setExpandedId(run.id === expandedId ? '' : run.id)}
              />
            ))}
          </ul>
        )}
      </div>
    </SettingsPage>
  )
}

function DiagnosticsSummaryCards({ totals }: { totals: AssistantExecutionTotals }) {
  const { t, language } = useTexts()
  const number = (value: number) => formatNumber(value, language)
  const outcomes = [totals.successCount, totals.fallbackCount, totals.errorCount]
  return (
    <FigureCards
      figures={[
        { label: t('diagnostics.executions'), value: number(totals.runCount) },
        {
          label: t('diagnostics.status'),
          value: outcomes.map(number).join(' / '),
          hint: 'success / fallback / error',
        },
        { label: t('diagnostics.totalTokens'), value: formatTokens(totals.usage.totalTokens, language) },
        { label: t('diagnostics.estimatedTotalCost'), value: formatCost(totals.estimatedCostMicros) },
        { label: t('diagnostics.missingCost'), value: number(totals.missingCostCount) },
        { label: t('diagnostics.averageDuration'), value: formatDuration(totals.averageDurationMs) },
      ]}
    />
  )
}
