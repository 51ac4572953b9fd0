import { expect, it, vi } from 'vitest'
import type { AssistantRunEvent } from '#shared/agents/assistant-runtime-types.ts'
import { type AssistantRunsBridge, bindAssistantRuns } from './runs-client.ts'

const run = (runKey: string, text = ''): AssistantRunEvent => ({
  runKey,
  articleId: 'a',
  agentId: 'b',
  channel: { kind: 'chat', sessionId: 's' },
  status: 'running',
  text,
  steps: [],
})

it('reads the runs again after a lost socket, and ends those that are gone', async () => {
  const snapshots = [[run('one'), run('two')], [run('two', 'More')]]
  const onReconnected = vi.fn<AssistantRunsBridge['onReconnected']>()
  const receive = vi.fn<(events: AssistantRunEvent[]) => void>()
  bindAssistantRuns('a', receive, {
    deliver: vi.fn<AssistantRunsBridge['deliver']>(),
    onRun: () => () => {},
    runs: async () => snapshots.shift() ?? [],
    onReconnected,
  })
  await expect.poll(() => receive).toHaveBeenCalledOnce()
  onReconnected.mock.lastCall?.[0]()
  await expect
    .poll(() => receive.mock.lastCall?.[0])
    .toMatchObject([
      { runKey: 'two', text: 'More' },
      { runKey: 'one', status: 'failed' },
    ])
})
