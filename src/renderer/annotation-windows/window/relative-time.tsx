import { useSyncExternalStore } from 'react'
import { ReaderTooltip } from '#renderer/app/kit/tooltip.tsx'
import { formatDateTimeValue, formatRelativeTime } from '#renderer/app/texts/dates.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'

const TICK_MS = 20_000
const dayAndTime = { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const

function subscribeToClock(listener: () => void) {
  const timer = setInterval(listener, TICK_MS)
  return () => clearInterval(timer)
}

/** Stays true in a window that is left open. */
export function useRelativeTime(value: string): string {
  useTexts()
  return useSyncExternalStore(subscribeToClock, () => formatRelativeTime(value))
}

export function RelativeTime({ value }: { value: string }) {
  const { language } = useTexts()
  const text = useRelativeTime(value)
  return (
    <ReaderTooltip content={formatDateTimeValue(value, language, dayAndTime)}>
      <time dateTime={value} tabIndex={0}>
        {text}
      </time>
    </ReaderTooltip>
  )
}
