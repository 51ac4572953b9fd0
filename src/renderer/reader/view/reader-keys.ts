/** False for a key that was used already, ends a composition, or belongs to a dialog over the reader. */
export function isReaderKey({ defaultPrevented, isComposing, target }: KeyboardEvent): boolean {
  return !defaultPrevented && !isComposing && !(target instanceof Element && target.closest('.ui-dialog'))
}

export function isSearchShortcut(event: KeyboardEvent): boolean {
  const { altKey, ctrlKey, key, metaKey, shiftKey } = event
  return key.toLowerCase() === 'f' && ctrlKey !== metaKey && !altKey && !shiftKey && isReaderKey(event)
}

export function isChatKey({ altKey, ctrlKey, key, metaKey, repeat }: KeyboardEvent): boolean {
  return key.toLowerCase() === 'q' && !(altKey || ctrlKey || metaKey || repeat)
}
