import { queryOptions } from '@tanstack/react-query'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { settingsSaveErrorMessage } from '#renderer/app/state/settings/draft-rules.ts'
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

export const saveErrorMessage = (error: unknown) => settingsSaveErrorMessage(error, 'weread')
