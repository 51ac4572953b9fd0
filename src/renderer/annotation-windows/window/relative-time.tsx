import { useSyncExternalStore } from 'react'
import { ReaderTooltip } from '#renderer/app/kit/tooltip.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { formatAbsoluteTime, formatRelativeTime } from './times.ts'

const TICK_MS = 20_000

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
  const text = useRelativeTime(value)
  return (
    <ReaderTooltip content={formatAbsoluteTime(value)}>
      <time dateTime={value} tabIndex={0}>
        {text}
      </time>
    </ReaderTooltip>
  )
}
