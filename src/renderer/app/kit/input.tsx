import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'
import './field.css'

export function Input({ className, ...props }: ComponentProps<'input'>) {
  return <input className={classNames('ui-input', className)} {...props} />
}

export function Textarea({ className, ...props }: ComponentProps<'textarea'>) {
  return <textarea className={classNames('ui-input ui-textarea', className)} {...props} />
}
