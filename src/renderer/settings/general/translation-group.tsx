import { BookType, Sparkles, Underline } from 'lucide-react'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsGroup, SettingsRow, SettingsToggle } from '#renderer/settings/kit/settings-kit.tsx'
import { SettingsSelect } from '#renderer/settings/kit/settings-select.tsx'
import type { GeneralGroupProps } from './group-props.ts'
import './translation-group.css'

const translationLanguageOptions = [
  ['zh-CN', 'Zh'],
  ['en', 'En'],
  ['ja', 'Ja'],
] as const

const translationStyleOptions = [
  ['dashedLine', 'DashedLine'],
  ['blur', 'Blur'],
  ['blockquote', 'Blockquote'],
  ['weakened', 'Weakened'],
  ['border', 'Border'],
] as const

export function TranslationGroup({ settings, status, onChange }: GeneralGroupProps) {
  const { t } = useTexts()
  return (
    <SettingsGroup label={t('settings.general.translationGroup')} aside={status}>
      <SettingsRow
        leading={<BookType />}
        title={t('settings.general.translationTargetTitle')}
        description={t('settings.general.translationTargetDescription')}
      >
        <SettingsSelect
          ariaLabel={t('settings.general.translationTargetTitle')}
          value={settings.bilingualTranslationTargetLanguage}
          options={translationLanguageOptions.map(([value, name]) => ({
            value,
            label: t(`settings.general.translationLanguage${name}`),
          }))}
          onChange={(bilingualTranslationTargetLanguage) => onChange({ bilingualTranslationTargetLanguage })}
        />
      </SettingsRow>
      <div className="translation-style">
        <SettingsRow
          leading={<Underline />}
          title={t('settings.general.translationStyleTitle')}
          description={t('settings.general.translationStyleDescription')}
        >
          <SettingsSelect
            ariaLabel={t('settings.general.translationStyleTitle')}
            value={settings.bilingualTranslationStyle}
            options={translationStyleOptions.map(([value, name]) => ({
              value,
              label: t(`settings.general.translationStyle${name}`),
            }))}
            onChange={(bilingualTranslationStyle) => onChange({ bilingualTranslationStyle })}
          />
        </SettingsRow>
        <div className="translation-style-preview">
          <p>{t('settings.general.translationStylePreviewSource')}</p>
          <p data-style={settings.bilingualTranslationStyle}>
            {t('settings.general.translationStylePreviewTranslation')}
          </p>
        </div>
      </div>
      <SettingsRow
        leading={<Sparkles />}
        title={t('settings.general.translationAiContextTitle')}
        description={t('settings.general.translationAiContextDescription')}
      >
        <SettingsToggle
          id="general-translation-ai-context"
          label={t('settings.general.translationAiContextTitle')}
          checked={settings.bilingualTranslationAiContextAware}
          onChange={(bilingualTranslationAiContextAware) => onChange({ bilingualTranslationAiContextAware })}
        />
      </SettingsRow>
    </SettingsGroup>
  )
}
