import { SlidersHorizontal, Volume2 } from 'lucide-react'
import { useState } from 'react'
import { playAppSoundEffect } from '#renderer/app/kit/sounds.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsGroup, SettingsRow, SettingsToggle } from '#renderer/settings/kit/settings-kit.tsx'
import type { AppSettings } from '#shared/settings-types.ts'
import { SettingsElasticSlider } from './elastic-slider.tsx'
import type { GeneralGroupProps } from './group-props.ts'

export function SoundGroup({ settings, status, onChange }: GeneralGroupProps) {
  const { t } = useTexts()
  const [draggedPercent, setDraggedPercent] = useState<number>()
  const savedPercent = Math.round(settings.soundEffectsVolume * 100)

  function changeAndPreview(change: Partial<AppSettings>) {
    onChange(change)
    playAppSoundEffect('settings.sound_preview', { ...settings, ...change })
  }

  function commitVolume(percent: number) {
    setDraggedPercent(undefined)
    if (percent !== savedPercent) changeAndPreview({ soundEffectsVolume: percent / 100 })
  }

  return (
    <SettingsGroup label={t('settings.general.soundGroup')} aside={status}>
      <SettingsRow
        leading={<Volume2 />}
        title={t('settings.general.soundEffectsTitle')}
        description={t('settings.general.soundEffectsDescription')}
      >
        <SettingsToggle
          id="general-sound-effects"
          label={t('settings.general.soundEffectsTitle')}
          checked={settings.soundEffectsEnabled}
          onChange={(soundEffectsEnabled) => changeAndPreview({ soundEffectsEnabled })}
        />
      </SettingsRow>
      <SettingsRow
        leading={<SlidersHorizontal />}
        title={t('settings.general.soundVolumeTitle')}
        description={t('settings.general.soundVolumeDescription')}
      >
        <SettingsElasticSlider
          ariaLabel={t('settings.general.soundVolumeTitle')}
          label={t('settings.general.soundVolumeLabel')}
          min={0}
          max={100}
          step={5}
          value={draggedPercent ?? savedPercent}
          disabled={!settings.soundEffectsEnabled}
          formatValue={(value) => t('settings.general.soundVolumeValue', { value })}
          onValueChange={setDraggedPercent}
          onCommit={commitVolume}
        />
      </SettingsRow>
    </SettingsGroup>
  )
}
