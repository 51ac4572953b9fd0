import { mergeProps } from '@base-ui/react/merge-props'
import {
  cloneElement,
  createContext,
  use,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useState,
  type ComponentProps,
  type ReactElement,
  type ReactNode,
  type SyntheticEvent,
} from 'react'
import { flushSync } from 'react-dom'

type TriggerProps = ComponentProps<'button'>
export type TriggerElement = ReactElement<TriggerProps>

interface PopupOnUseProps {
  /** What the trigger needs of the popup's properties before it is used. */
  atRest: TriggerProps
  children: ReactNode
  trigger: TriggerElement
}

const Borrower = createContext<{ element: HTMLButtonElement; borrow: (props: TriggerProps) => void } | null>(
  null,
)

/**
 * Mounts a menu or tooltip only when pointer or focus first reaches its trigger: a closed one costs more than
 * the card it stands on. The trigger stays the same element throughout, and takes on the properties of the
 * popup's own, which has to be given `render={lendToTrigger}`.
 */
export function PopupOnUse({ atRest, children, trigger }: PopupOnUseProps) {
  const [element, setElement] = useState<HTMLButtonElement | null>(null)
  const [borrowed, borrow] = useState<TriggerProps>()
  const borrower = useMemo(() => element && { element, borrow }, [element])

  // At once and while the event is on its way down, so that the popup's handlers still get it.
  const mount = ({ currentTarget }: SyntheticEvent<HTMLButtonElement>) =>
    flushSync(() => setElement(currentTarget))
  const waiting = { ...atRest, onClickCapture: mount, onFocusCapture: mount, onPointerOverCapture: mount }

  return (
    <>
      {cloneElement(trigger, mergeProps<'button'>(borrowed ?? waiting, trigger.props))}
      {borrower && <Borrower value={borrower}>{children}</Borrower>}
    </>
  )
}

export const lendToTrigger = (props: TriggerProps) => <Lender {...props} />

function Lender({ ref, ...props }: TriggerProps) {
  const borrower = use(Borrower)
  if (!borrower) throw new Error('lendToTrigger needs a PopupOnUse around it')
  useImperativeHandle(ref, () => borrower.element, [borrower])
  useLayoutEffect(() => borrower.borrow(props))
  return null
}
