const CONTROLS = 'button, a, input, textarea, [role^="menuitem"], [role="option"]'

/** A held Enter or Space acts where it was pressed, and not on the menu, dialog or card that this has brought. */
export function keepHeldKeys(): void {
  let pressedOn: EventTarget | null = null
  addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, target } = event
      // Any key: an input method may take the first Enter or Space itself and pass on a repeated one.
      if (!repeat) pressedOn = target
      else if (
        (key === 'Enter' || key === ' ') &&
        target !== pressedOn &&
        target instanceof Element &&
        target.matches(CONTROLS)
      ) {
        event.preventDefault()
        event.stopImmediatePropagation()
      }
    },
    { capture: true },
  )
}
