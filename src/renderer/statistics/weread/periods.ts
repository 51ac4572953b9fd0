import { formatDateTimeValue } from '#renderer/app/texts/dates.ts'
import { currentAppI18nLanguage, t } from '#renderer/app/texts/i18n.ts'
import {
  getWeReadStatsPeriodStart,
  type WeReadReadingStatsState,
  type WeReadStatsMode,
} from '#shared/sources/weread-stats.ts'

export interface Period {
  mode: WeReadStatsMode
  /** The local midnight at which it begins, in Unix seconds; 0 for `overall`. */
  periodStart: number
}

export function currentPeriod(mode: WeReadStatsMode): Period {
  return { mode, periodStart: getWeReadStatsPeriodStart(mode) }
}

export function shiftPeriod({ mode, periodStart }: Period, amount: number): Period {
  const day = new Date(periodStart * 1000)
  if (mode === 'weekly') day.setDate(day.getDate() + 7 * amount)
  else day.setMonth(day.getMonth() + (mode === 'monthly' ? 1 : 12) * amount)
  return { mode, periodStart: getWeReadStatsPeriodStart(mode, day.getTime() / 1000) }
}

export function findSnapshot(state: WeReadReadingStatsState | undefined, period: Period) {
  return state?.snapshots.find(
    ({ mode, periodStart }) => mode === period.mode && periodStart === period.periodStart,
  )
}

export function periodLabel({ mode, periodStart }: Period): string {
  if (mode === 'overall') return t('readingStats.weread.mode.overall')
  const start = new Date(periodStart * 1000)
  const [year, month] = [start.getFullYear(), start.getMonth() + 1]
  if (mode !== 'weekly') return t(`readingStats.weread.period.${mode}`, { year, month })
  const end = new Date(year, month - 1, start.getDate() + 6)
  return t('readingStats.weread.period.weekly', {
    year,
    startMonth: month,
    startDay: start.getDate(),
    endMonth: end.getMonth() + 1,
    endDay: end.getDate(),
  })
}

export function readTimeBucketLabel(mode: WeReadStatsMode, key: string): string {
  const start = new Date(Number(key) * 1000)
  if (Number.isNaN(start.getTime())) return key
  const month = start.getMonth() + 1
  if (mode === 'overall') return t('readingStats.weread.bucket.year', { year: start.getFullYear() })
  return mode === 'annually'
    ? t('readingStats.weread.bucket.month', { month })
    : `${month}/${start.getDate()}`
}

export function formatReadTime(seconds = 0): string {
  const total = Math.round(seconds / 60)
  const [hours, minutes] = [Math.floor(total / 60), total % 60]
  if (hours === 0) return t('readingStats.weread.duration.minutes', { count: minutes })
  if (minutes === 0) return t('readingStats.weread.duration.hours', { count: hours })
  return t('readingStats.weread.duration.hoursMinutes', { hours, minutes })
}

export function formatQueryTime(time: string): string {
  return formatDateTimeValue(time, currentAppI18nLanguage(), {
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  })
}
