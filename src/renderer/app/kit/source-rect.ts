import type { WindowRect } from '#shared/annotation-windows.ts'

/** Where an element lies, in the form that can be sent along with the request for a window. */
export function elementWindowSourceRect(element: Element): WindowRect {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x, y, width, height }
}
