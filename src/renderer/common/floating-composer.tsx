import type { ComponentProps, KeyboardEvent } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { ShortcutTooltipContent, SubmitShortcutTooltipContent } from '#renderer/app/kit/shortcut-tooltip.tsx'
import { isMessageSendShortcutEvent } from '#renderer/app/kit/shortcuts.ts'
import { ReaderTooltip } from '#renderer/app/kit/tooltip.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { MessageSendShortcut } from '#shared/settings-types.ts'
import './floating-composer.css'

interface FloatingComposerProps {
  /** Nothing can be typed, sent or cancelled. */
  busy?: boolean
  messageSendShortcut: MessageSendShortcut
  submitDisabled?: boolean
  submitLabel: string
  textarea: Omit<ComponentProps<'textarea'>, 'className' | 'onKeyDown'>
  onCancel: () => void
  onSubmit: () => void
}

/** A text box that grows with its text, with Cancel and a submit button and their keys. */
export function FloatingComposer({
  busy = false,
  messageSendShortcut,
  submitDisabled = false,
  submitLabel,
  textarea,
  onCancel,
  onSubmit,
}: FloatingComposerProps) {
  const { t } = useTexts()

  function handleKey(event: KeyboardEvent) {
    const cancels = event.key === 'Escape' && !event.nativeEvent.isComposing
    if (!cancels && !isMessageSendShortcutEvent(event, messageSendShortcut)) return
    event.preventDefault()
    if (busy) return
    if (cancels) onCancel()
    else if (!submitDisabled) onSubmit()
  }

  return (
    <div className="floating-composer">
      {/* Read-only rather than disabled, which would take the focus away for good when a save fails. */}
      <textarea
        dir="auto"
        {...textarea}
        className="floating-composer-textarea"
        readOnly={busy}
        onKeyDown={handleKey}
      />
      <div className="floating-composer-actions">
        <ReaderTooltip
          content={<ShortcutTooltipContent label={t('common.cancel')} keys={['Esc']} />}
          side="bottom"
        >
          <Button variant="ghost" disabled={busy} onClick={onCancel}>
            {t('common.cancel')}
          </Button>
        </ReaderTooltip>
        <ReaderTooltip
          content={<SubmitShortcutTooltipContent label={submitLabel} shortcut={messageSendShortcut} />}
          side="bottom"
        >
          <Button className="floating-composer-submit" disabled={busy || submitDisabled} onClick={onSubmit}>
            {submitLabel}
          </Button>
        </ReaderTooltip>
      </div>
    </div>
  )
}
