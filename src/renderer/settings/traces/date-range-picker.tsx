import { CalendarDays, ChevronLeft, ChevronRight } from 'lucide-react'
import { useId } from 'react'
import { DayPicker, type ChevronProps } from 'react-day-picker'
import { enUS, ja, zhCN } from 'react-day-picker/locale'
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/app/kit/popover.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { formatDay } from '#renderer/common/diagnostics/format.ts'
import { defaultRange, type DayRange } from './trace-filters.ts'
import './calendar.css'

// For voice control, a day's accessible name must contain the visible number as a word: "November 1", not
// "November 1st".
const english: typeof enUS = {
  ...enUS,
  formatLong: {
    ...enUS.formatLong,
    date: (options) => enUS.formatLong.date(options).replace('do', 'd'),
  },
}

const calendarLocales = { 'zh-CN': zhCN, en: english, ja }

export function DateRangePicker({
  value,
  onChange,
}: {
  value: DayRange
  onChange: (range: DayRange) => void
}) {
  const { t, language } = useTexts()
  const id = useId()
  const chosenDays = [value.from, value.to].filter((day) => day !== undefined)
  const lastDay = chosenDays.at(-1) ?? defaultRange().to
  const monthBeforeLastDay = new Date(lastDay.getFullYear(), lastDay.getMonth() - 1)
  return (
    <div className="trace-filter">
      <span id={`${id}-label`}>{t('diagnostics.timeRange')}</span>
      <Popover>
        <PopoverTrigger
          id={id}
          aria-labelledby={`${id}-label ${id}`}
          className="ui-input ui-select-trigger settings-select"
        >
          <CalendarDays size={15} />
          <span>{value.from ? chosenDays.map(formatDay).join(' - ') : t('diagnostics.chooseTimeRange')}</span>
        </PopoverTrigger>
        <PopoverContent
          align="start"
          className="trace-calendar"
          aria-label={t('diagnostics.chooseTimeRange')}
        >
          <DayPicker
            mode="range"
            numberOfMonths={2}
            showOutsideDays
            resetOnSelect
            locale={calendarLocales[language]}
            defaultMonth={monthBeforeLastDay}
            selected={value}
            onSelect={(range) => onChange(range ?? defaultRange())}
            components={{ Chevron }}
          />
        </PopoverContent>
      </Popover>
    </div>
  )
}

function Chevron({ orientation }: ChevronProps) {
  return orientation === 'left' ? <ChevronLeft size={16} /> : <ChevronRight size={16} />
}
