export const HEADINGS = 'h1, h2, h3, h4, h5, h6'

/** A list that stays as it is while the page changes. */
export const all = (root: ParentNode, selector: string): Element[] => [...root.querySelectorAll(selector)]

export const oneLine = (text: string | null | undefined): string => text?.replace(/\s+/g, ' ').trim() ?? ''

export const textOf = (node: Node | null | undefined): string => oneLine(node?.textContent)

export function removeAll(root: ParentNode, selector: string): void {
  for (const element of all(root, selector)) element.remove()
}

/** Puts an element's children in its place. */
export function unwrap(element: Element): void {
  while (element.firstChild) element.before(element.firstChild)
  element.remove()
}

/** Replaces an element by one of another kind that has its id and its children. */
export function rename(element: Element, tagName: string): Element {
  const renamed = element.ownerDocument.createElement(tagName)
  if (element.id) renamed.id = element.id
  while (element.firstChild) renamed.append(element.firstChild)
  element.replaceWith(renamed)
  return renamed
}
