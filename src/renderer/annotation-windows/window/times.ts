import { formatDateTimeValue, relativeTimeParts } from '#renderer/app/texts/dates.ts'
import { currentAppI18nLanguage, t } from '#renderer/app/texts/i18n.ts'

export function formatRelativeTime(value: string, now?: number): string {
  const parts = relativeTimeParts(value, now)
  if (!parts) return value
  return parts.unit === 'second' ? t('discussion.time.justNow') : t(`discussion.time.${parts.unit}`, parts)
}

export function formatAbsoluteTime(value: string): string {
  return formatDateTimeValue(value, currentAppI18nLanguage(), {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  })
}
