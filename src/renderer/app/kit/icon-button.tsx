import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'
import './button.css'

export function IconButton({ className, ...props }: ComponentProps<'button'>) {
  return <button type="button" className={classNames('ui-icon-button', className)} {...props} />
}
