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
import type { LazyModule } from './lazy-module.ts'

type TriggerProps = ComponentProps<'button'>
export type TriggerElement = ReactElement<TriggerProps>

type PopupOnUseProps<Code> = {
  /** What the trigger needs of the popup's properties before it is used. */
  atRest: TriggerProps
  trigger: TriggerElement
} & (
  | { code?: undefined; children: ReactNode }
  /** Loaded no later than on first use. */
  | { code: LazyModule<Code>; children: (code: Code) => ReactNode }
)

export const menuAtRest: TriggerProps = { 'aria-haspopup': 'menu', 'aria-expanded': false }

const Borrower = createContext<{ element: HTMLButtonElement; borrow: (props: TriggerProps) => void } | null>(
  null,
)

/** Triggers that were pressed before their popup's code had loaded. */
const missedClicks = new WeakSet<HTMLButtonElement>()

/**
 * Mounts a menu or tooltip only when pointer or focus first reaches its trigger: a closed one costs more than
 * the card it stands on. The trigger stays the same element throughout, and takes on the properties of the
 * popup's own, which has to be given `render={lendToTrigger}`.
 */
export function PopupOnUse<Code>({ atRest, trigger, code, children }: PopupOnUseProps<Code>) {
  const [element, setElement] = useState<HTMLButtonElement | null>(null)
  const [borrowed, borrow] = useState<TriggerProps>()
  const borrower = useMemo(() => element && { element, borrow }, [element])
  // Made anew, the popup would lend its properties again, and so without end.
  const popup = useMemo(() => {
    if (typeof children !== 'function') return children
    const loaded = element && code?.loaded()
    return loaded && children(loaded)
  }, [children, code, element])

  // At once and while the event is on its way down, so that the popup's handlers still get it.
  function mount({ currentTarget: button, type }: SyntheticEvent<HTMLButtonElement>) {
    if (!code || code.loaded()) return flushSync(() => setElement(button))
    if (type === 'click') missedClicks.add(button)
    code.load().then(
      () => {
        flushSync(() => setElement(button))
        if (missedClicks.delete(button)) button.click()
      },
      () => missedClicks.delete(button),
    )
  }

  const waiting = { ...atRest, onClickCapture: mount, onFocusCapture: mount, onPointerOverCapture: mount }

  return (
    <>
      {cloneElement(trigger, mergeProps<'button'>(borrowed ?? waiting, trigger.props))}
      {borrower && <Borrower value={borrower}>{popup}</Borrower>}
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
