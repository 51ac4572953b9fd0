import { Monitor, Moon, Sun } from 'lucide-react'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { ThemePreference } from '#shared/settings-types.ts'
import { SegmentedControl } from './segmented-control.tsx'
import './theme-selector.css'

type ThemeSelectorProps = {
  themePreference: ThemePreference
  onSelectThemePreference: (preference: ThemePreference) => void
}

const themeIcons = [
  ['system', Monitor],
  ['light', Sun],
  ['dark', Moon],
] as const

export function ThemeSelector({ themePreference, onSelectThemePreference }: ThemeSelectorProps) {
  const { t } = useTexts()
  return (
    <SegmentedControl
      className="theme-selector"
      optionClassName="theme-selector-option has-label-tip"
      aria-label={t('theme.title')}
      value={themePreference}
      options={themeIcons.map(([value, Icon]) => ({
        value,
        label: <Icon size={15} />,
        ariaLabel: t(`theme.${value}`),
      }))}
      onValueChange={(preference) => {
        if (preference !== themePreference) onSelectThemePreference(preference)
      }}
    />
  )
}
