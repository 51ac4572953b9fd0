import { Popover as Base } from '@base-ui/react/popover'
import type { ComponentProps, CSSProperties } from 'react'
import { classNames } from './class-names.ts'
import './popup.css'

type PopoverContentProps = Omit<ComponentProps<typeof Base.Popup>, 'className' | 'style'> &
  Pick<Base.Positioner.Props, 'align' | 'side' | 'sideOffset' | 'collisionPadding'> & {
    className?: string
    style?: CSSProperties
    positionerStyle?: CSSProperties
  }

export const Popover = Base.Root
export const PopoverTrigger = Base.Trigger

export function PopoverSurface({
  align,
  side,
  sideOffset,
  collisionPadding = 10,
  positionerStyle,
  baseClassName,
  className,
  baseStyle,
  style,
  ...props
}: PopoverContentProps & { baseClassName?: string; baseStyle?: CSSProperties }) {
  return (
    <Base.Portal>
      <Base.Positioner
        className="ui-positioner"
        align={align}
        side={side}
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        style={positionerStyle}
      >
        <Base.Popup
          className={classNames(baseClassName, className)}
          style={baseStyle ? { ...baseStyle, ...style } : style}
          {...props}
        />
      </Base.Positioner>
    </Base.Portal>
  )
}

export function PopoverContent(props: PopoverContentProps) {
  return <PopoverSurface baseClassName="ui-popup ui-popover" sideOffset={6} {...props} />
}

/** A popover in the colours of the reader's toolbars. */
export function ReaderPopoverContent(props: PopoverContentProps) {
  return <PopoverSurface baseClassName="ui-popup ui-popover ui-popover-reader" sideOffset={10} {...props} />
}
