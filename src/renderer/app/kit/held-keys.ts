const CONTROLS = 'button, a, input, textarea, [role^="menuitem"], [role="option"]'

/** A held Enter or Space acts where it was pressed, and not on the menu, dialog or card that this has brought. */
export function keepHeldKeys(): void {
  let pressedOn: EventTarget | null = null
  addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, target } = event
      if (key !== 'Enter' && key !== ' ') return
      if (!repeat) pressedOn = target
      else if (target !== pressedOn && target instanceof Element && target.matches(CONTROLS)) {
        event.preventDefault()
        event.stopImmediatePropagation()
      }
    },
    { capture: true },
  )
}
