import { useRef } from 'react'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'

const CONTROL = `:is(button, [role^=menuitem], [role=option], .library-shelf-item):not(.reader-surface *),
  .reader-way-back button`

/**
 * A double click acts once. When its first click has put something else under the pointer (a collection's first
 * member, a dialog, the shelves behind a dialog), the second one is not meant for that.
 */
export function useSingleClicks(): void {
  const pressed = useRef<Element>(null)
  const stray = useRef(false)

  function onPress(event: MouseEvent) {
    const control = event.target instanceof Element ? event.target.closest(CONTROL) : null
    stray.current = event.detail > 1 && pressed.current !== null && pressed.current !== control
    pressed.current = control
    dropStray(event)
  }

  function dropStray(event: MouseEvent) {
    // A click made by a key has the count 0.
    if (!stray.current || event.detail < 2) return
    event.preventDefault()
    event.stopPropagation()
  }

  useEventListener(window, 'mousedown', onPress, { capture: true })
  useEventListener(window, 'mouseup', dropStray, { capture: true })
  useEventListener(window, 'click', dropStray, { capture: true })
}
