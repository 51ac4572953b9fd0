/** Longer than any system takes to pass on the key that ended a composition. */
const AFTERMATH_MS = 500

/**
 * Keeps the Escape that ends an input method's composition from also closing, cancelling or clearing something.
 * On macOS it arrives after the end, as a plain one.
 */
export function keepCompositionEscape(): void {
  let endedAt = -Infinity
  const options = { capture: true }
  addEventListener('compositionend', ({ timeStamp }) => (endedAt = timeStamp), options)
  addEventListener('keyup', () => (endedAt = -Infinity), options)
  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape') return
      if (!event.isComposing && event.timeStamp - endedAt > AFTERMATH_MS) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    options,
  )
}
