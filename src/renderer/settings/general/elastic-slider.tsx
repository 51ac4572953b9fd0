import { useState, type KeyboardEvent, type PointerEvent } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { readPointer, tickPositions, valueAfterKey, type SliderRange } from './slider-rules.ts'
import './elastic-slider.css'

interface ElasticSliderProps extends SliderRange {
  ariaLabel: string
  label: string
  value: number
  disabled: boolean
  formatValue: (value: number) => string
  /** Called for each value while the slider moves. */
  onValueChange: (value: number) => void
  /** Called with the final value, and once more each time the slider loses the focus. */
  onCommit: (value: number) => void
}

export function SettingsElasticSlider(props: ElasticSliderProps) {
  const { ariaLabel, label, value, disabled, formatValue, onValueChange, onCommit, ...range } = props
  const [isDragging, setDragging] = useState(false)
  const [stretchPx, setStretchPx] = useState(0)

  function moveToPointer(event: PointerEvent) {
    const position = readPointer(event.clientX, event.currentTarget.getBoundingClientRect(), range)
    setStretchPx(position.stretch)
    onValueChange(position.value)
    return position.value
  }

  function endDrag(finalValue: number) {
    setDragging(false)
    setStretchPx(0)
    onCommit(finalValue)
  }

  const input = {
    tabIndex: 0,
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return
      event.preventDefault()
      event.currentTarget.setPointerCapture(event.pointerId)
      setDragging(true)
      moveToPointer(event)
    },
    onKeyDown(event: KeyboardEvent) {
      const next = valueAfterKey(event.key, value, range)
      if (next === undefined) return
      event.preventDefault()
      onValueChange(next)
    },
    onKeyUp(event: KeyboardEvent) {
      if (valueAfterKey(event.key, value, range) !== undefined) onCommit(value)
    },
    onBlur: () => onCommit(value),
  }

  const dragInput = {
    onPointerMove: moveToPointer,
    onPointerUp(event: PointerEvent) {
      const finalValue = moveToPointer(event)
      endDrag(finalValue)
    },
    onLostPointerCapture: () => endDrag(value),
  }

  return (
    <div
      role="slider"
      className={classNames('elastic-slider', isDragging && 'is-dragged')}
      style={{
        '--slider-fill': `${((value - range.min) / (range.max - range.min)) * 100}%`,
        '--slider-stretch': `${stretchPx}px`,
      }}
      aria-label={ariaLabel}
      aria-orientation="horizontal"
      aria-valuemin={range.min}
      aria-valuemax={range.max}
      aria-valuenow={value}
      aria-valuetext={formatValue(value)}
      aria-disabled={disabled}
      {...(!disabled && input)}
      {...(!disabled && isDragging && dragInput)}
    >
      <div className="elastic-slider-track" aria-hidden>
        <div className="elastic-slider-fill" />
        {tickPositions(range).map((position) => (
          <i key={position} style={{ left: `${position}%` }} />
        ))}
        <span>{label}</span>
        <span>{formatValue(value)}</span>
      </div>
    </div>
  )
}
