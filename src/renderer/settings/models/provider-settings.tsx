import { useState } from 'react'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { useDesktopStore } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import { appToast } from '#renderer/app/state/notices.ts'
import { useSettingsDraft } from '#renderer/app/state/settings/draft-context.ts'
import { failureText } from '#renderer/app/state/system-failure.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsGroup, SettingsPage } from '#renderer/settings/kit/settings-kit.tsx'
import { ReadingMemoryModelSettings } from '#renderer/settings/local-memory/local-memory-settings.tsx'
import type { Provider } from '#shared/providers.ts'
import { ProviderEditor, type ProviderEditorOpening } from './editor/provider-editor.tsx'
import { cloneProviderDraft } from './provider-draft.ts'
import { ProviderList } from './provider-list.tsx'
import { routedProviderIds, TaskProviderRoutes } from './task-routes.tsx'
import './provider-settings.css'

export function ProviderSettings({ providers }: { providers: readonly Provider[] }) {
  const { t } = useTexts()
  const routes = useSettingsDraft('routes')
  const applySettingsPatch = useDesktopStore((state) => state.applySettingsPatch)
  const [opening, setOpening] = useState<ProviderEditorOpening>()

  async function deleteProvider(id: string) {
    try {
      const patch = await getDesktopApi().provider.delete(id)
      const { settings } = applySettingsPatch(patch)
      routes.update(settings)
    } catch (error) {
      appToast.error(t('settings.models.saveFailed'), { description: failureText(error, '') })
    }
  }

  return (
    <SettingsPage
      trail={[t('settings.models.trailRoot'), t('settings.models.trailPage')]}
      description={t('settings.models.description')}
    >
      <SettingsGroup flush label={t('settings.models.providerGroup')}>
        <ProviderList
          providers={providers}
          usedProviderIds={routedProviderIds(routes.value)}
          onCreate={() => setOpening({ mode: 'create', draft: {} })}
          onEdit={(provider, fieldId) => setOpening({ mode: 'edit', draft: provider, fieldId })}
          onClone={(provider) => setOpening({ mode: 'clone', draft: cloneProviderDraft(provider) })}
          onDelete={(id) => void deleteProvider(id)}
        />
      </SettingsGroup>
      <TaskProviderRoutes providers={providers} draft={routes} />
      <ReadingMemoryModelSettings />
      {opening && <ProviderEditor {...opening} onClose={() => setOpening(undefined)} />}
    </SettingsPage>
  )
}
