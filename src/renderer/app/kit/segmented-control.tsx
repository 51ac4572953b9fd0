import type { KeyboardEvent, ReactNode } from 'react'
import { classNames } from './class-names.ts'
import './segmented-control.css'

export type SegmentedOption<Value> = {
  value: Value
  label: ReactNode
  ariaLabel?: string
  disabled?: boolean
}

type SegmentedControlProps<Value> = {
  value: Value
  options: readonly SegmentedOption<Value>[]
  onValueChange: (value: Value) => void
  'aria-label': string
  role?: 'radiogroup' | 'tablist'
  className?: string
  optionClassName?: string
}

const arrowSteps: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }

export function SegmentedControl<Value extends string>({
  value,
  options,
  onValueChange,
  role = 'radiogroup',
  className,
  optionClassName,
  ...props
}: SegmentedControlProps<Value>) {
  const positionIn = (list: typeof options) =>
    Math.max(
      0,
      list.findIndex((option) => option.value === value),
    )
  const ring = options.filter((option) => !option.disabled)
  const position = positionIn(ring)

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const step = arrowSteps[event.key]
    const next = step && ring.at((position + step) % ring.length)
    if (!next) return
    event.preventDefault()
    onValueChange(next.value)
    event.currentTarget.querySelectorAll('button')[options.indexOf(next)]?.focus()
  }

  return (
    <div
      role={role}
      className={classNames('segmented-control', className)}
      style={{ '--segmented-count': options.length, '--segmented-index': positionIn(options) }}
      onKeyDown={onKeyDown}
      {...props}
    >
      {options.map((option) => {
        const selected = option.value === value
        return (
          <button
            key={option.value}
            type="button"
            {...(role === 'tablist'
              ? { role: 'tab', 'aria-selected': selected }
              : { role: 'radio', 'aria-checked': selected })}
            className={classNames('segmented-control-option', selected && 'is-selected', optionClassName)}
            aria-label={option.ariaLabel}
            disabled={option.disabled}
            tabIndex={option === ring[position] ? 0 : -1}
            onClick={() => onValueChange(option.value)}
          >
            {option.label}
          </button>
        )
      })}
    </div>
  )
}
