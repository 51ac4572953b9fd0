import { Check, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { providerPresetDisplayName } from '#renderer/app/state/providers.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsSearch } from '#renderer/settings/kit/settings-search.tsx'
import { providerProtocolLabel } from '#renderer/settings/models/provider-draft.ts'
import { ProviderLogo } from '#renderer/settings/models/provider-logo.tsx'
import { providerPresets, type ProviderPreset } from '#shared/provider-presets.ts'

const nameOf = ({ id, name }: ProviderPreset) => providerPresetDisplayName(id, name)

export function ProviderPresetPicker(props: {
  selectedPresetId?: string
  onPickPreset: (preset: ProviderPreset) => void
}) {
  const { t } = useTexts()
  const [search, setSearch] = useState('')
  const query = search.trim().toLowerCase()
  const shown = providerPresets.filter((preset) =>
    [nameOf(preset).toLowerCase(), preset.id, preset.type].some((text) => text.includes(query)),
  )

  return (
    <div className="provider-presets">
      <SettingsSearch label={t('settings.models.searchProvider')} value={search} onChange={setSearch} />
      <div className="provider-preset-grid">
        {shown.map((preset) => {
          const selected = preset.id === props.selectedPresetId
          return (
            <button
              key={preset.id}
              type="button"
              aria-current={selected}
              onClick={() => props.onPickPreset(preset)}
            >
              <ProviderLogo logo={preset.logo} size={34} />
              <span>
                <b>{nameOf(preset)}</b>
                <small>
                  {providerProtocolLabel(preset)} ·{' '}
                  {t('settings.models.presetModelCount', { count: preset.modelNames.length })}
                </small>
              </span>
              {selected ? <Check size={16} /> : <ChevronRight size={16} />}
            </button>
          )
        })}
        {shown.length === 0 && <p>{t('settings.models.noMatchedProvider')}</p>}
      </div>
    </div>
  )
}
