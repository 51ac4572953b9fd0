import { afterEach, expect, it, vi } from 'vitest'
import { lastDays, timeSpan } from './executions.ts'
import { formatCost, formatDuration, formatTokens } from './format.ts'

afterEach(() => vi.unstubAllEnvs())

it.each([
  ['Asia/Shanghai', '2026-03-01T16:00:00.000Z', '2026-03-08T15:59:59.999Z'],
  ['America/New_York', '2026-03-02T05:00:00.000Z', '2026-03-09T03:59:59.999Z'],
])('spans whole days of %s, also one of 23 hours', (zone, from, to) => {
  vi.stubEnv('TZ', zone)
  expect(timeSpan(lastDays(7, new Date(2026, 2, 8, 12)))).toEqual({ from, to })
})

it('writes tokens, costs and durations', () => {
  expect([999, 12_345, 1_234_567].map((count) => formatTokens(count, 'en'))).toEqual([
    '999',
    '12.3K',
    '1.23M',
  ])
  expect([0, 1_500_000, 1_234_567, undefined].map((micros) => formatCost(micros, undefined, 'none'))).toEqual(
    ['$0.00', '$1.50', '$1.234567', 'none'],
  )
  expect([undefined, 999, 1250].map(formatDuration)).toEqual(['-', '999ms', '1.3s'])
})
