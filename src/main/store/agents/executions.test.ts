import { expect, test } from 'vitest'
import { getDatabase } from '#main/db/connection.ts'
import { freshLibraryPerTest } from '#tests/fixtures/database.ts'
import { getAssistantExecutionRunDetail, listAssistantExecutionRuns } from './execution-queries.ts'
import { insertAssistantExecutionRun, type AssistantExecutionRunInput } from './execution-repository.ts'
import { summarizeAssistantExecutions } from './execution-summary.ts'

freshLibraryPerTest()

const window = { from: '2026-01-01', to: '2026-01-31' }

function record(day: string, run: Partial<AssistantExecutionRunInput> = {}) {
  insertAssistantExecutionRun(getDatabase(), {
    agent: { id: 'lin', username: 'lin', nickname: 'Lin' },
    provider: { id: 'p', name: 'Mine', modelName: 'flash', baseUrl: 'https://api.deepseek.com' },
    taskType: 'thread_reply',
    requestedMode: 'fast_response',
    effectiveMode: 'fast_response',
    status: 'success',
    now: `2026-${day}`,
    ...run,
  })
}

test('runs are priced, listed and summed within the window', () => {
  getDatabase().exec(`
    insert into model_price_records (id, provider_id, model_id, input_cost_per_million, output_cost_per_million,
      cache_read_cost_per_million, source, updated_at) values ('', 'deepseek', 'flash', 2, 8, 0.5, '', '')`)
  record('01-02', {
    usage: { inputTokens: 2000, cachedInputTokens: 500, outputTokens: 300 },
    durationMs: 1234,
  })
  record('01-03', {
    agent: { id: 'lin', username: 'lin', nickname: 'Abe' },
    status: 'error',
    durationMs: 1235,
  })
  record('01-04', { agent: { id: 'bo', username: 'bo', nickname: '' } })
  record('02-01')
  getDatabase().run(`update assistant_execution_runs set task_type = 'gone' where agent_id = 'bo'`)

  expect(listAssistantExecutionRuns(getDatabase(), { ...window, status: 'success' })).toMatchObject([
    { agentId: 'bo', taskType: 'unknown', usage: { totalTokens: 0 } },
    { estimatedCostMicros: 5650, currency: 'USD', usage: { totalTokens: 2300 } },
  ])
  expect(listAssistantExecutionRuns(getDatabase(), { ...window, agentId: 'lin', limit: 1 })).toMatchObject([
    { status: 'error' },
  ])
  expect(summarizeAssistantExecutions(getDatabase(), window)).toMatchObject({
    totals: {
      runCount: 3,
      errorCount: 1,
      missingCostCount: 2,
      averageDurationMs: 1235,
      usage: { totalTokens: 2300 },
    },
    byAgent: [{ key: 'lin', label: 'Abe', estimatedCostMicros: 5650 }, { label: '@bo' }],
    byProviderModel: [{ key: 'p:flash', label: 'Mine / flash', runCount: 3 }],
    byTaskType: [{ key: 'thread_reply' }, { key: 'unknown' }],
    byMode: [{ label: 'fast_response', successCount: 2 }],
  })
  expect(summarizeAssistantExecutions(getDatabase(), { ...window, agentId: 'bo' }).totals).not.toHaveProperty(
    'averageDurationMs',
  )
})

test('only the figures and names of a trace leave the store', () => {
  record('01-02', {
    traceJson: { steps: ['odd', { eventType: ' ', toolName: ' search ', latencyMs: 7, prompt: 'private' }] },
  })
  const id = listAssistantExecutionRuns(getDatabase(), window)[0]?.id ?? ''
  expect(getAssistantExecutionRunDetail(getDatabase(), id)).toEqual({
    id,
    safeSteps: [{ stepIndex: 0, eventType: 'unknown', toolName: 'search', latencyMs: 7, resultCount: 0 }],
  })
  expect(getAssistantExecutionRunDetail(getDatabase(), 'missing')).toBeNull()
})
