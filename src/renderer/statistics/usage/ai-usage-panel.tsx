import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { failureText } from '#renderer/app/state/system-failure.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { AgentIdentity } from '#renderer/common/diagnostics/agent-identity.tsx'
import { DiagnosticsStatus } from '#renderer/common/diagnostics/diagnostics-status.tsx'
import { emptyTotals, lastDays, timeSpan } from '#renderer/common/diagnostics/executions.ts'
import { formatCost, formatNumber, formatTokens } from '#renderer/common/diagnostics/format.ts'
import { FigureCards } from '#renderer/common/figure-cards.tsx'
import { RefreshButton } from '#renderer/common/refresh-button.tsx'
import { StatsCard } from '#renderer/statistics/stats-card.tsx'
import { useToday } from '#renderer/statistics/use-today.ts'
import type { Agent } from '#shared/agents/agents.ts'
import type { AssistantExecutionGroup } from '#shared/agents/assistant-executions.ts'
import './usage.css'

const AI_USAGE_WINDOW_DAYS = 70

const readUsage = () =>
  getDesktopApi().diagnostics.assistantExecutions.summarize({
    ...timeSpan(lastDays(AI_USAGE_WINDOW_DAYS)),
    status: 'all',
  })

export function AiUsagePanel({ agents }: { agents: readonly Agent[] }) {
  const { t, language } = useTexts()
  const today = useToday()
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['diagnostics', 'aiUsage', today],
    queryFn: readUsage,
    placeholderData: keepPreviousData,
  })
  const { totals = emptyTotals, byAgent = [] } = data ?? {}
  const days = AI_USAGE_WINDOW_DAYS

  function agentRows() {
    if (error) {
      const message = failureText(error, t('diagnostics.usageReadFailed'))
      return <DiagnosticsStatus status="error" message={message} onRetry={refetch} />
    }
    if (byAgent.length === 0) {
      return (
        <DiagnosticsStatus message={t(`diagnostics.${isFetching ? 'loadingUsage' : 'noUsage'}`, { days })} />
      )
    }
    return (
      <ul className="usage-rows">
        {byAgent.map((group) => (
          <UsageRow key={group.key} group={group} agent={agents.find(({ id }) => id === group.key)} />
        ))}
      </ul>
    )
  }

  return (
    <>
      <div className="stats-toolbar">
        <p className="stats-note">{t('diagnostics.usageCaption', { days })}</p>
        <RefreshButton busy={isFetching} onClick={refetch}>
          {t('diagnostics.refresh')}
        </RefreshButton>
      </div>
      <FigureCards
        figures={[
          { label: t('diagnostics.estimatedCost'), value: formatCost(totals.estimatedCostMicros) },
          { label: t('diagnostics.totalTokens'), value: formatTokens(totals.usage.totalTokens, language) },
          { label: t('diagnostics.callCount'), value: formatNumber(totals.runCount, language) },
        ]}
      />
      {totals.missingCostCount > 0 && (
        <p className="stats-note">
          {t('diagnostics.missingCostNote', {
            count: totals.missingCostCount,
            calls: formatNumber(totals.missingCostCount, language),
          })}
        </p>
      )}
      <StatsCard title={t('diagnostics.byAgent')} description={t('diagnostics.sortByEstimatedCost')}>
        {agentRows()}
      </StatsCard>
    </>
  )
}

function UsageRow({ group, agent }: { group: AssistantExecutionGroup; agent: Agent | undefined }) {
  const { t, language } = useTexts()
  return (
    <li>
      <AgentIdentity agent={agent} fallbackName={group.label} />
      <p>
        <span>{t('diagnostics.call')}</span>
        <b>{formatNumber(group.runCount, language)}</b>
      </p>
      <p>
        <span>{t('diagnostics.estimatedCost')}</span>
        <b>{formatCost(group.estimatedCostMicros)}</b>
      </p>
    </li>
  )
}
