import { useCallback } from 'react'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { useDesktopStore } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import { applySavedSettings } from '#renderer/app/texts/language-cache.ts'
import type { AppSettingsPatch } from '#shared/settings-types.ts'

/** Saves some settings and applies the answer to this window. A failure rejects and changes nothing. */
export function useSettingsSaver() {
  const applyStore = useDesktopStore((state) => state.applyStore)
  return useCallback(
    async (settings: AppSettingsPatch) => {
      const store = await getDesktopApi().store.saveSettings(settings)
      applySavedSettings(store, applyStore)
      return store
    },
    [applyStore],
  )
}
