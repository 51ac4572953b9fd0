/** `closest` for the target of an event in a frame, which is no instance of this window's classes. */
export function closestTo(target: EventTarget | null, selector: string): Element | null {
  return canSearchAncestors(target) ? target.closest(selector) : null
}

function canSearchAncestors(target: EventTarget | null): target is Element {
  return target !== null && 'closest' in target
}
