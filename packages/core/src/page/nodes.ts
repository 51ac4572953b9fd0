// Nodes may come from frames, where `instanceof` fails. The main process has no global constants such as
// `NodeFilter.SHOW_TEXT`.
export const SHOW_ELEMENT = 0x1
export const SHOW_TEXT = 0x4

export function isElement(node: Node): node is Element {
  return node.nodeType === node.ELEMENT_NODE
}

export function isText(node: Node): node is Text {
  return node.nodeType === node.TEXT_NODE
}

/** The node itself when it is an element, else its parent. */
export function nearestElement(node: Node): Element | null {
  return isElement(node) ? node : node.parentElement
}

export function documentOf(node: Node): Document {
  return node.ownerDocument ?? (node as Document)
}

/** The text nodes under `root` in document order, from the first one at or after `from`. */
export function* textNodes(root: Node, from = root): Generator<Text> {
  const walker = documentOf(root).createTreeWalker(root, SHOW_TEXT)
  walker.currentNode = from
  for (let node: Node | null = from; node; node = walker.nextNode()) if (isText(node)) yield node
}
