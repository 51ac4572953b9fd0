import { Languages } from 'lucide-react'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#renderer/app/kit/dropdown-menu.tsx'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { useSettingsSaver } from '#renderer/app/state/actions/settings-saver.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import type { TextKey } from '#renderer/app/texts/i18n.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { errorMessage } from '#shared/runtime-guards.ts'
import { normalizeUiLanguage, uiLanguages, type UiLanguage } from '#shared/settings-types.ts'

const languageNames = {
  'zh-CN': 'settings.general.languageZh',
  en: 'settings.general.languageEn',
  ja: 'settings.general.languageJa',
} satisfies Record<UiLanguage, TextKey>

export function LanguageMenu({ language }: { language: UiLanguage }) {
  const { t } = useTexts()
  const saveSettings = useSettingsSaver()

  function choose(value: unknown) {
    saveSettings({ uiLanguage: normalizeUiLanguage(value) }).catch((error: unknown) =>
      appToast.error(t('onboarding.languageFailed'), { description: errorMessage(error) }),
    )
  }

  return (
    <DropdownMenu>
      <DropdownMenuTrigger render={<IconButton aria-label={t('settings.general.languageTitle')} />}>
        <Languages />
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="end">
        <DropdownMenuRadioGroup value={language} onValueChange={choose}>
          {uiLanguages.map((option) => (
            <DropdownMenuRadioItem key={option} value={option} lang={option}>
              {t(languageNames[option])}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
