import { Check, ExternalLink, Eye, EyeOff, Info, RefreshCw, X } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { Input } from '#renderer/app/kit/input.tsx'
import { useProductSite } from '#renderer/app/state/app-info.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsConfirmDialog } from '#renderer/common/confirm-dialog.tsx'
import { SaveButton } from '#renderer/settings/kit/save-button.tsx'
import { SettingsGroup } from '#renderer/settings/kit/settings-kit.tsx'
import type { PanelSettings } from './queries.ts'
import { useWeReadKey } from './use-weread-key.ts'

/** WeRead's own page about API keys. Only used if this build has no website with instructions. */
const WEREAD_KEY_PAGE = 'https://weread.qq.com/r/weread-skills'

const testLooks = {
  idle: { Icon: RefreshCw, label: 'test' },
  testing: { Icon: RefreshCw, label: 'testing' },
  success: { Icon: Check, label: 'testSuccess' },
  error: { Icon: X, label: 'testFailed' },
} as const

export function CredentialsGroup({ settings }: { settings: PanelSettings }) {
  const { t } = useTexts()
  const fieldId = useId()
  const site = useProductSite()
  const key = useWeReadKey(settings)
  const [confirming, setConfirming] = useState(false)
  const { configured } = settings
  const { typed, revealed = '', visible, reading } = key.field
  const hasTyped = typed.trim() !== ''
  const isSaving = key.saveState === 'saving'
  const isTesting = key.test.state === 'testing'
  const testLook = testLooks[key.test.state]

  const keychainNote = configured && (
    <span className="weread-key-stored">
      <Check size={13} />
      {t('settings.weread.savedToKeychain')}
    </span>
  )

  return (
    <SettingsGroup label={t('settings.weread.credentialGroup')} aside={keychainNote} padded>
      <form
        className="weread-key-form"
        onSubmit={(event) => {
          event.preventDefault()
          key.save()
        }}
      >
        <label htmlFor={fieldId}>{t('settings.weread.apiKeyLabel')}</label>
        <div className="secret-input">
          <Input
            id={fieldId}
            type={visible ? 'text' : 'password'}
            autoComplete="off"
            spellCheck={false}
            placeholder={t(
              configured ? 'settings.weread.configuredPlaceholder' : 'settings.weread.emptyPlaceholder',
            )}
            value={typed || revealed}
            onChange={(event) => key.edit(event.target.value)}
          />
          <span>
            <IconButton
              aria-label={t(visible ? 'settings.weread.hideApiKey' : 'settings.weread.showApiKey')}
              aria-disabled={reading}
              onClick={reading ? undefined : () => void key.toggleVisible()}
            >
              {visible ? <EyeOff size={16} /> : <Eye size={16} />}
            </IconButton>
          </span>
        </div>
        <div className="weread-key-actions">
          <SaveButton texts="weread" state={key.saveState} disabled={isSaving || !hasTyped} />
          <Button
            variant="outline"
            data-test-state={key.test.state}
            disabled={!hasTyped && !configured}
            aria-disabled={isTesting || undefined}
            onClick={isTesting ? undefined : () => void key.testConnection()}
          >
            <testLook.Icon size={14} />
            <span aria-live="polite">{t(`settings.weread.${testLook.label}`)}</span>
          </Button>
          <Button variant="secondary" disabled={isSaving || !configured} onClick={() => setConfirming(true)}>
            {t('settings.weread.remove')}
          </Button>
          <a href={site ? `${site}/docs/weread-api-key/` : WEREAD_KEY_PAGE}>
            <Info size={13} />
            {t('settings.weread.help')}
            <ExternalLink size={13} />
          </a>
        </div>
        {key.error && (
          <p role="alert" className="settings-error">
            {key.error}
          </p>
        )}
      </form>
      <SettingsConfirmDialog
        open={confirming}
        title={t('settings.weread.removeConfirmTitle')}
        description={t('settings.weread.removeConfirmDescription')}
        confirmLabel={t('settings.weread.removeConfirm')}
        onCancel={() => setConfirming(false)}
        onConfirm={() => {
          setConfirming(false)
          key.remove()
        }}
      />
    </SettingsGroup>
  )
}
