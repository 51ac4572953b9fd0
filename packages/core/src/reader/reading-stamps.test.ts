import { afterEach, expect, it, vi } from 'vitest'
import { collectStamps } from './reading-stamps.ts'
import { summarizeReadingActivity } from './reading-stats.ts'

afterEach(() => vi.unstubAllEnvs())

const itemAt = (time: Date) => ({ createdAt: time.toISOString(), updatedAt: time.toISOString() })
const between = (least: number, most: number) => Array.from({ length: most - least + 1 }, (_, i) => least + i)

it.each([
  [
    'nothing',
    [],
    { recordedDays: 1, currentStreak: 0, sevenDayProgress: 0, peakDay: undefined },
    'today',
    [],
  ],
  ['three days up to today', between(0, 2), { currentStreak: 3, sevenDayRemaining: 4 }, 'lit', []],
  [
    'a short streak after a gap',
    [0, 2, 3, 7],
    { sevenDayProgress: 1, weekActiveDays: 3, recordedDays: 8 },
    'lit',
    [],
  ],
  ['eight days up to yesterday', between(1, 8), { currentStreak: 0, sevenDayProgress: 7 }, 'today', ['6/18']],
  ['eight scattered days', between(1, 8).map((step) => 2 * step), { sevenDayProgress: 0 }, 'today', []],
  ['today after scattered days', [0, 2, 4, 6, 8, 10, 12, 14], { sevenDayProgress: 1 }, 'lit', []],
  ['fourteen equal days', between(0, 13), { peakDay: { label: '6/7' } }, 'lit', ['6/13', '6/20']],
  ['only before the map', [90], { recordedDays: 70, litStampCount: 0 }, 'today', []],
  ['only in the future', [-2], { recordedDays: 0 }, 'unstarted', []],
])('stamps %s', (_name, daysAgo, figures, today, badges) => {
  const items = daysAgo.map((days) => itemAt(new Date(2026, 5, 20 - days, 9)))
  const stamps = collectStamps(summarizeReadingActivity(items, new Date(2026, 5, 20, 12)))
  expect(stamps).toMatchObject(figures)
  expect(stamps.activityStamps.at(-1)?.status).toBe(today)
  expect(stamps.activityStamps.filter(({ special }) => special).map(({ label }) => label)).toEqual(badges)
})

// New York's clocks go forward on 8 March 2026 and back on 1 November.
it.each([
  ['Asia/Shanghai', '2026-03-04T00:00+08:00', '2026-03-09T00:00+08:00', '2026-03-10T00:05+08:00'],
  ['Asia/Tokyo', '2026-03-04T00:00+09:00', '2026-03-09T00:00+09:00', '2026-03-10T00:05+09:00'],
  ['America/New_York', '2026-03-04T00:00-05:00', '2026-03-09T00:00-04:00', '2026-03-10T00:05-04:00'],
  ['America/New_York', '2026-10-28T00:00-04:00', '2026-11-02T00:00-05:00', '2026-11-03T23:55-05:00'],
])('counts days, week and streak by the clock of %s from %s', (zone, wednesday, monday, tuesday) => {
  vi.stubEnv('TZ', zone)
  const [start, weekStart] = [Date.parse(wednesday), Date.parse(monday)]
  const day = 86_400_000
  const firstMoments = between(0, 3).map((days) => start + days * day)
  const times = [...firstMoments, weekStart - 1, weekStart, weekStart + day - 1, weekStart + day]
  const activity = summarizeReadingActivity(
    times.map((time) => itemAt(new Date(time))),
    new Date(tuesday),
  )

  expect(activity.activityStartDate).toBe(wednesday.slice(0, 10))
  expect(new Set(activity.activityDays.map(({ date }) => date)).size).toBe(70)
  expect(activity.activityDays.slice(-8).map(({ articles }) => articles)).toEqual([0, 1, 1, 1, 1, 1, 2, 1])
  expect(activity.stats).toMatchObject({ today: { articles: 1 }, week: { articles: 3 } })
  expect(collectStamps(activity)).toMatchObject({ currentStreak: 7, recordedDays: 7 })
})
