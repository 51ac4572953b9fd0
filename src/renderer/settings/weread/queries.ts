import { queryOptions } from '@tanstack/react-query'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import { KEYCHAIN_UNAVAILABLE_MESSAGE } from '#shared/providers.ts'
import { errorMessageOrFallback } from '#shared/runtime-guards.ts'
import type { WeReadSettings } from '#shared/sources/weread.ts'

export type PanelSettings = Pick<WeReadSettings, 'configured' | 'openMethod' | 'syncMode'>

export const defaultWeReadSettings: PanelSettings = {
  configured: false,
  openMethod: 'deeplink',
  syncMode: 'manual',
}

export const weReadSettingsQuery = queryOptions({
  queryKey: ['weread', 'settings'],
  queryFn: (): Promise<PanelSettings> => getDesktopApi().weRead.getSettings(),
})

export const weReadWebLoginQuery = queryOptions({
  queryKey: ['weread', 'web-login'],
  queryFn: () => getDesktopApi().weRead.getWebLogin(),
})

export function saveErrorMessage(error: unknown): string {
  const message = errorMessageOrFallback(error, '')
  if (message.startsWith(KEYCHAIN_UNAVAILABLE_MESSAGE)) return t('settings.models.keychainUnavailable')
  return message ? t('settings.weread.saveFailedWithMessage', { message }) : t('settings.weread.saveFailed')
}
