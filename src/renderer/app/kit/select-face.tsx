import { ChevronDown } from 'lucide-react'
import { classNames } from './class-names.ts'
import './field.css'
import './select.css'

export const selectTriggerClass = (className?: string) => classNames('ui-input ui-select-trigger', className)

export function SelectIcon() {
  return (
    <span className="ui-select-icon" aria-hidden>
      <ChevronDown size={16} />
    </span>
  )
}
