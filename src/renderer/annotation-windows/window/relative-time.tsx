import { useSyncExternalStore } from 'react'
import { ReaderTooltip } from '#renderer/app/kit/tooltip.tsx'
import { formatDateTimeValue, formatRelativeTime } from '#renderer/app/texts/dates.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'

const dayAndTime = { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const

function subscribeToReturn(listener: () => void) {
  const listening = new AbortController()
  window.addEventListener('focus', listener, { signal: listening.signal })
  document.documentElement.addEventListener('pointerenter', listener, { signal: listening.signal })
  return () => listening.abort()
}

/** Is brought up to date when the reader comes back to the window, which needs no timer. */
export function useRelativeTime(value: string): string {
  useTexts()
  return useSyncExternalStore(subscribeToReturn, () => formatRelativeTime(value))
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
