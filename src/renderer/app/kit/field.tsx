import { useId, type ReactNode } from 'react'
import { classNames } from './class-names.ts'
import './field.css'

type FieldProps = {
  /** The id of the control inside. */
  id?: string
  label: ReactNode
  description?: ReactNode
  descriptionId?: string
  className?: string
  children: ReactNode
}

export function Field({ id, label, description, descriptionId, className, children }: FieldProps) {
  const generatedId = useId()
  return (
    <div className={classNames('ui-field', className)}>
      <label id={`${id ?? generatedId}-label`} htmlFor={id} className="ui-field-label">
        {label}
      </label>
      {description && (
        <p id={descriptionId ?? (id && `${id}-description`)} className="ui-field-description">
          {description}
        </p>
      )}
      {children}
    </div>
  )
}
