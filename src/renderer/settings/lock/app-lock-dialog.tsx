import { Lock } from 'lucide-react'
import type { KeyboardEvent, SyntheticEvent } from 'react'
import { isValidAppLockPin } from '#ipc/app-lock.ts'
import { Button } from '#renderer/app/kit/button.tsx'
import { Dialog, DialogContent, DialogOverlay, DialogPortal, DialogTitle } from '#renderer/app/kit/dialog.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsInfoIndicator } from '#renderer/settings/kit/settings-kit.tsx'
import { PinOtpInput } from './pin-input.tsx'
import type { AppLockSettingsWorkflow } from './use-app-lock-workflow.ts'
import '#renderer/settings/kit/settings-dialog.css'
import './app-lock-dialog.css'

const textsByStep = {
  'enable-pin': { heading: 'EnableDialog', field: 'PinPlaceholder', submit: 'EnableDialogNext' },
  confirm: { heading: 'ConfirmDialog', field: 'ConfirmPinPlaceholder', submit: 'EnableDialogConfirm' },
  disable: { heading: 'DisableDialog', field: 'DisablePinPlaceholder', submit: 'DisableDialogConfirm' },
} as const

export function AppLockSettingsDialog({
  workflow,
  openerId,
}: {
  workflow: AppLockSettingsWorkflow
  openerId: string
}) {
  const { t } = useTexts()
  if (!workflow.entry) return null
  const { step, digits, error, saving = false } = workflow.entry
  const texts = textsByStep[step]

  function submit(event: SyntheticEvent) {
    event.preventDefault()
    workflow.submit()
  }

  /** Browsers don't submit a form on Enter while its submit button is disabled. Submitting it shows what is missing. */
  function submitOnEnter(event: KeyboardEvent) {
    const isInField = event.target instanceof HTMLInputElement
    if (event.key === 'Enter' && isInField) submit(event)
  }

  return (
    <Dialog open onOpenChange={workflow.close}>
      <DialogPortal>
        <DialogOverlay />
        <DialogContent
          className="app-lock-dialog"
          initialFocus={false}
          finalFocus={() => document.getElementById(openerId)}
        >
          <form onSubmit={submit} onKeyDown={submitOnEnter}>
            <header>
              <Lock size={18} aria-hidden />
              <DialogTitle>{t(`settings.general.appLock${texts.heading}Title`)}</DialogTitle>
              <SettingsInfoIndicator
                interactive
                description={t(`settings.general.appLock${texts.heading}Description`)}
              />
            </header>
            <PinOtpInput
              key={step}
              ariaLabel={t(`settings.general.appLock${texts.field}`)}
              value={digits}
              checking={saving}
              onChange={workflow.updatePin}
              onComplete={step === 'disable' ? undefined : workflow.submit}
            />
            <div className="app-lock-dialog-error settings-error">{error && <p role="alert">{error}</p>}</div>
            <footer className="settings-dialog-footer">
              <Button variant="secondary" disabled={saving} onClick={workflow.close}>
                {t('settings.general.appLockDialogCancel')}
              </Button>
              <Button type="submit" disabled={saving || !isValidAppLockPin(digits)}>
                {t(`settings.general.appLock${texts.submit}`)}
              </Button>
            </footer>
          </form>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
