const CONTROLS = 'button, a, input, textarea, [role^="menuitem"], [role="option"]'

/**
 * A held Enter or Space acts where it was pressed, and not on the menu, dialog or card that this has brought. An Enter
 * that has sent, saved or chosen something does so once; in a line to search in, it goes on from match to match.
 */
export function keepHeldKeys(): void {
  let pressedOn: EventTarget | null = null
  let last: KeyboardEvent | undefined
  addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, target } = event
      const isEnter = key === 'Enter'
      // Any key: an input method may take the first Enter or Space itself and pass on a repeated one.
      if (!repeat) pressedOn = target
      const isElsewhere =
        (isEnter || key === ' ') &&
        target !== pressedOn &&
        target instanceof Element &&
        target.matches(CONTROLS)
      const isDone =
        isEnter && last?.key === key && last.defaultPrevented && !(target instanceof HTMLInputElement)
      if (repeat && (isElsewhere || isDone)) {
        event.preventDefault()
        event.stopImmediatePropagation()
      } else last = event
    },
    { capture: true },
  )
  addEventListener('keyup', ({ key }) => key === last?.key && (last = undefined), { capture: true })
}
