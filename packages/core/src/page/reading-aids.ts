import { clamp } from '#shared/clamp.ts'
import { createTextAnchor, type TextAnchor } from '#shared/text-anchor.ts'
import { documentOf, isElement, isText, textNodes } from './nodes.ts'
import { bilingualTranslationSelector } from './text-offsets.ts'

// Ruby readings and soft hyphens help the eye but are no part of the text: not quoted, searched or handed on.

export const READING_ELEMENTS: ReadonlySet<string> = new Set(['rt', 'rp'])
export const SOFT_HYPHEN = '\u00ad'

/** Holds what was taken out of the text; a style sheet draws it. */
const AID = 'data-reader-aid'

/** Keeps the reading aids on the page but out of its text nodes, so that whatever reads those is rid of them. */
export function setReadingAidsApart(root: Element): void {
  for (const reading of root.querySelectorAll([...READING_ELEMENTS].join())) {
    reading.setAttribute(AID, reading.textContent)
    reading.replaceChildren()
  }
  if (!root.textContent.includes(SOFT_HYPHEN)) return
  const hyphen = documentOf(root).createElement('span')
  hyphen.setAttribute(AID, SOFT_HYPHEN)
  const divided = textNodes(root).filter(({ data }) => data.includes(SOFT_HYPHEN))
  for (const node of divided.toArray()) {
    const parts = documentOf(root).createDocumentFragment()
    for (const [index, part] of node.data.split(SOFT_HYPHEN).entries()) {
      if (index > 0) parts.append(hyphen.cloneNode())
      parts.append(part)
    }
    node.replaceWith(parts)
  }
}

/** The text of a node whose reading aids may still be in it. */
export function textWithoutReadingAids(node: Node): string {
  if (isText(node)) return node.data.replaceAll(SOFT_HYPHEN, '')
  if (!isElement(node) || READING_ELEMENTS.has(node.localName)) return ''
  let text = ''
  for (let child = node.firstChild; child; child = child.nextSibling) text += textWithoutReadingAids(child)
  return text
}

/**
 * Anchors used to count the reading aids. Gives the function that carries such an anchor over to `text`, the
 * text of `root` after `setReadingAidsApart`, and leaves any other as it is.
 */
export function createAnchorUpgrade(root: Element, text: string): (anchor: TextAnchor) => TextAnchor {
  if (!root.querySelector(`[${AID}]`)) return (anchor) => anchor
  const aids: { start: number; length: number }[] = []
  let former = ''
  function read(node: Node): void {
    if (isText(node)) former += node.data
    if (!isElement(node) || node.matches(bilingualTranslationSelector)) return
    const aid = node.getAttribute(AID) ?? ''
    if (aid) aids.push({ start: former.length, length: aid.length })
    former += aid
    for (let child = node.firstChild; child; child = child.nextSibling) read(child)
  }
  read(root)

  const carry = (offset: number) =>
    aids.reduce((at, { start, length }) => at - clamp(offset - start, 0, length), offset)
  return (anchor) => {
    const { prefix, exact, suffix } = anchor
    const standsIn = (whole: string) =>
      whole.startsWith(prefix + exact + suffix, anchor.start - prefix.length)
    if (standsIn(text) || !standsIn(former)) return anchor
    const [from, to] = [carry(anchor.start), carry(anchor.end)]
    // A mark on a reading alone moves to the character under it.
    return createTextAnchor(text, Math.min(from, to - 1), to)
  }
}
