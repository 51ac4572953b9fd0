import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'
import './button.css'

type ButtonLook = {
  variant?: 'default' | 'secondary' | 'outline' | 'destructive' | 'ghost'
  size?: 'default' | 'sm' | 'icon'
}

/** The classes that make any element look like a button. */
export function buttonVariants({ variant = 'default', size = 'default' }: ButtonLook = {}): string {
  return classNames('ui-button', `ui-button-${variant}`, size !== 'default' && `ui-button-${size}`)
}

export function Button({ variant, size, className, ...props }: ComponentProps<'button'> & ButtonLook) {
  return (
    <button type="button" className={classNames(buttonVariants({ variant, size }), className)} {...props} />
  )
}
