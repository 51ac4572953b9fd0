import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { ReaderTooltip } from '#renderer/app/kit/tooltip.tsx'
import './toolbars.css'

interface ReaderIconButtonProps extends ComponentProps<'button'> {
  /** Its panel is open. */
  active?: boolean
  label: string
  /** By default the label. */
  tooltip?: ReactNode
}

export function ReaderIconButton({
  active = false,
  className,
  label,
  tooltip = label,
  ...props
}: ReaderIconButtonProps) {
  return (
    <ReaderTooltip
      content={tooltip}
      disabled={props.disabled || props['aria-expanded'] === true}
      side="bottom"
    >
      <button
        type="button"
        className={classNames('reader-icon-button', active && 'is-active', className)}
        aria-label={label}
        {...props}
      />
    </ReaderTooltip>
  )
}
