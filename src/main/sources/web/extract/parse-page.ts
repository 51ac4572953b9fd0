import { type DefaultTreeAdapterTypes, parse, parseFragment } from 'parse5'
import { resolveHttpUrl } from '#core/reader/urls.ts'
import { nameSet } from './dom.ts'
import { newPage } from './quick-nodes.ts'
import { placeStreamedParts } from './streamed-parts.ts'

/** Nobody reads these, and no rule asks for them. */
const ignoredTags = nameSet('style svg template')

/** Reads a page as a browser does, into nodes that take half of jsdom's time and hold no live lists. */
export function parsePage(markup: string, url: string): Document {
  const page = newPage()
  const parsed = parse(markup, { scriptingEnabled: false })
  if (/\$R[CRS]\("/.test(markup)) placeStreamedParts(parsed)
  appendNodes(page, page, parsed.childNodes)
  const base = resolveHttpUrl(page.querySelector('base[href]')?.getAttribute('href'), url) ?? url
  return Object.defineProperties(page, {
    URL: { value: url },
    baseURI: { value: base },
    // The scorer leaves links within the page alone where both are the same.
    documentURI: { value: base },
  })
}

/** Instead of setting `innerHTML`, which these nodes read less exactly than a browser. */
export function setHtml(element: Element, markup: string): void {
  element.replaceChildren()
  appendNodes(element.ownerDocument, element, parseFragment(markup, { scriptingEnabled: false }).childNodes)
}

type ParsedNode = DefaultTreeAdapterTypes.ChildNode

const attributeOf = (node: ParsedNode, name: string) =>
  'attrs' in node ? node.attrs.find((attribute) => attribute.name === name)?.value : undefined

/** What a browser shows of an element: that of its shadow tree, if it has one, with its own children in the slots. */
function shownNodes(nodes: ParsedNode[]): ParsedNode[] {
  const shadow = nodes.find((node) => attributeOf(node, 'shadowrootmode') !== undefined)
  if (!shadow || !('content' in shadow)) return nodes
  const waiting = Map.groupBy(
    nodes.filter((node) => node !== shadow),
    (node) => attributeOf(node, 'slot') ?? '',
  )
  const fill = (inner: ParsedNode[]): ParsedNode[] =>
    inner.map((node) => {
      if (!('childNodes' in node)) return node
      const name = attributeOf(node, 'name') ?? ''
      const own = node.nodeName === 'slot' && waiting.get(name)
      // Only the first slot of a name is filled. Otherwise a small page could multiply itself.
      if (own) waiting.delete(name)
      return Object.assign(node, { childNodes: own || fill(node.childNodes) })
    })
  return fill(shadow.content.childNodes)
}

function appendNodes(page: Document, parent: Node, nodes: ParsedNode[]): void {
  for (const node of shownNodes(nodes)) {
    if ('value' in node) parent.appendChild(page.createTextNode(node.value))
    else if (node.nodeName === 'slot') appendNodes(page, parent, node.childNodes)
    else if ('attrs' in node && !ignoredTags.has(node.tagName)) {
      const element = page.createElement(node.tagName)
      // Each is put before the others.
      for (const { name, value } of node.attrs.toReversed()) element.setAttribute(name, value)
      appendNodes(page, element, node.childNodes)
      parent.appendChild(element)
    }
  }
}
