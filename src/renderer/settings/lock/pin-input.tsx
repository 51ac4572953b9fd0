import { useEffect, useRef } from 'react'
import { isValidAppLockPin } from '#ipc/app-lock.ts'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { PIN_LENGTH } from './pin-rules.ts'
import './pin-input.css'

interface PinOtpInputProps {
  ariaLabel: string
  value: string
  /** The digits are being checked. Those typed meanwhile are the next ones. */
  checking: boolean
  onChange: (digits: string) => void
  onComplete?: (digits: string) => void
}

const slots = Array.from({ length: PIN_LENGTH }, (_, index) => index)

/** Four slots over one unseen field, which takes the focus. */
export function PinOtpInput({ ariaLabel, value, checking, onChange, onComplete }: PinOtpInputProps) {
  const field = useRef<HTMLInputElement>(null)
  const filled = checking && !value ? PIN_LENGTH : value.length

  useEffect(() => {
    field.current?.focus()
    // The next digit takes the place of those that are being checked, also when they were refused.
    if (checking) field.current?.select()
  }, [checking])

  function edit(text: string) {
    const typed = text.replaceAll(/\D/g, '')
    const digits = checking ? typed : typed.slice(0, PIN_LENGTH)
    if (digits === value) return
    onChange(digits)
    if (isValidAppLockPin(digits)) onComplete?.(digits)
  }

  return (
    <div className="pin-input" aria-busy={checking}>
      {slots.map((index) => (
        <span
          key={index}
          className={classNames(
            index < filled && 'is-filled',
            index === Math.min(filled, PIN_LENGTH - 1) && 'is-current',
          )}
        />
      ))}
      <input
        ref={field}
        // A password field also keeps input methods out, and cannot be copied from.
        type="password"
        inputMode="numeric"
        autoComplete="one-time-code"
        aria-label={ariaLabel}
        value={value}
        onChange={(event) => edit(event.target.value)}
        // The caret cannot be seen, so it stays at the end.
        onKeyDown={(event) => ['ArrowLeft', 'ArrowUp', 'Home'].includes(event.key) && event.preventDefault()}
        onClick={({ currentTarget }) => currentTarget.setSelectionRange(value.length, value.length)}
      />
    </div>
  )
}
