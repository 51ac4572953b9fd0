import { Keyboard, Lock, Power } from 'lucide-react'
import { useId } from 'react'
import { getShortcutModifier } from '#renderer/app/kit/shortcuts.ts'
import type { DraftSaveStatus } from '#renderer/app/state/settings/draft-saver.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { GeneralGroupProps } from '#renderer/settings/general/group-props.ts'
import { AutoSaveStatus } from '#renderer/settings/kit/auto-save-status.tsx'
import {
  SettingsGroup,
  SettingsKeyCaps,
  SettingsRow,
  SettingsToggle,
} from '#renderer/settings/kit/settings-kit.tsx'
import { AppLockSettingsDialog } from './app-lock-dialog.tsx'
import { useAppLockSettingsWorkflow } from './use-app-lock-workflow.ts'

const appLockShortcutKeys = [getShortcutModifier(), 'L']

/**
 * `saveState` and `saveError` are the status of the setting "lock on startup". They are only shown while the PIN dialog
 * has no status of its own.
 */
export function AppLockGroup({
  settings,
  onChange,
  saveState: startupSaveState,
  saveError: startupSaveError,
}: Omit<GeneralGroupProps, 'status'> & DraftSaveStatus) {
  const { t } = useTexts()
  const workflow = useAppLockSettingsWorkflow()
  const toggleId = useId()
  const pinSaveState = workflow.saveState
  const isSavingPin = pinSaveState === 'saving'
  const copy = (row: 'Enabled' | 'Shortcut' | 'Startup') => ({
    title: t(`settings.general.appLock${row}Title`),
    description: t(`settings.general.appLock${row}Description`),
  })

  return (
    <SettingsGroup
      label={t('settings.general.appLockGroup')}
      aside={
        <AutoSaveStatus
          state={pinSaveState === 'idle' ? startupSaveState : pinSaveState}
          error={workflow.entry?.error ?? startupSaveError}
        />
      }
    >
      <SettingsRow leading={<Lock />} {...copy('Enabled')}>
        <SettingsToggle
          id={toggleId}
          label={copy('Enabled').title}
          checked={settings.appLockEnabled}
          disabled={isSavingPin}
          onChange={workflow.open}
        />
      </SettingsRow>
      <SettingsRow leading={<Keyboard />} {...copy('Shortcut')}>
        <SettingsKeyCaps
          keys={appLockShortcutKeys}
          label={t('settings.general.appLockShortcutValue', { shortcut: appLockShortcutKeys.join('+') })}
        />
      </SettingsRow>
      <SettingsRow leading={<Power />} {...copy('Startup')}>
        <SettingsToggle
          label={copy('Startup').title}
          checked={settings.appLockLockOnStartup}
          disabled={isSavingPin || !settings.appLockEnabled}
          onChange={(appLockLockOnStartup) => onChange({ appLockLockOnStartup })}
        />
      </SettingsRow>
      <AppLockSettingsDialog workflow={workflow} openerId={toggleId} />
    </SettingsGroup>
  )
}
