import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { summarizeReadingActivity } from '#core/reader/reading-stats.ts'
import { changeAppI18nLanguage, ensureAppI18nLanguage } from '#renderer/app/texts/i18n.ts'
import { getWeReadStatsPeriodStart } from '#shared/sources/weread-stats.ts'
import { buildHandDrawnPath, toInkPoints } from './chart/hand-drawn-path.ts'
import { getReadingStatsViewData } from './local/view-data.ts'
import { formatReadTime, periodLabel, shiftPeriod } from './weread/periods.ts'

beforeAll(async () => void changeAppI18nLanguage(await ensureAppI18nLanguage('en')))
afterAll(() => changeAppI18nLanguage('zh-CN'))
afterEach(() => vi.unstubAllEnvs())

it('derives the view once for an activity, and again in another language', () => {
  const now = new Date().toISOString()
  const activity = summarizeReadingActivity([{ createdAt: now, updatedAt: now }])
  const english = getReadingStatsViewData(activity)
  expect(english.insights.map(({ id }) => id)).toEqual(['peak', 'highlight', 'ai'])
  expect(getReadingStatsViewData(activity)).toBe(english)
  changeAppI18nLanguage('zh-CN')
  expect(getReadingStatsViewData(activity).insights).not.toEqual(english.insights)
  changeAppI18nLanguage('en')
})

it('draws a line from its first value on, with the same wobble each time', () => {
  const points = toInkPoints([
    { x: -100, y: null },
    { x: 0, y: 0 },
    { x: 100, y: 0 },
  ])
  expect(buildHandDrawnPath(points, 11, 0)).toBe('M 0.00 0.00 L 35.88 -1.33 L 68.67 -0.66 L 100.00 0.00')
  expect(buildHandDrawnPath(points, 11, 1)).toBe('M 0.00 0.00 L 34.06 0.32 L 67.73 -0.54 L 100.00 0.00')
})

it.each(['Asia/Shanghai', 'Asia/Tokyo', 'America/New_York'])(
  'steps through periods by the calendar of %s',
  (zone) => {
    vi.stubEnv('TZ', zone)
    for (const [mode, day, amount, label] of [
      ['weekly', '2026-03-08', 1, '2026 3/9 - 3/15'],
      ['weekly', '2026-03-09', -1, '2026 3/2 - 3/8'],
      ['weekly', '2026-11-01', 1, '2026 11/2 - 11/8'],
      ['weekly', '2026-01-05', -1, '2025 12/29 - 1/4'],
      ['monthly', '2026-03-31', -1, '2026 / 2'],
      ['monthly', '2026-12-31', 1, '2027 / 1'],
      ['annually', '2024-02-29', -1, '2023'],
    ] as const) {
      const periodStart = getWeReadStatsPeriodStart(mode, Date.parse(`${day}T23:59`) / 1000)
      const shifted = shiftPeriod({ mode, periodStart }, amount)
      expect(periodLabel(shifted)).toBe(label)
      expect(shiftPeriod(shifted, -amount).periodStart).toBe(periodStart)
    }
  },
)

it('rounds a reading time to minutes before it counts hours', () => {
  expect([29, 30, 3570, 5400].map(formatReadTime)).toEqual(['0 min', '1 min', '1 hr', '1 hr 30 min'])
})
