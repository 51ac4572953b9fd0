import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'
import './kbd.css'

export function Kbd({ className, ...props }: ComponentProps<'kbd'>) {
  return <kbd className={classNames('ui-kbd', className)} {...props} />
}
