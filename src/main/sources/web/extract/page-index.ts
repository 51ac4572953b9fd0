// Each search of a whole page takes about as long as any other step, and there are dozens of them.

interface Entry {
  element: Element
  tag: string
  attributes: string[]
}

const indexes = new WeakMap<Document, Entry[]>()

/** Like `all`, and far quicker, but blind to elements and attributes that were added since the first call. */
export function allOriginal(page: Document, selector: string): Element[] {
  const index = indexes.get(page) ?? indexOf(page)
  indexes.set(page, index)
  const needs = needsOf(selector)
  const mayMatch = ({ element, tag: ownTag, attributes }: Entry) =>
    needs.some(
      ({ tag, attribute, word }) =>
        (!tag || tag === ownTag) &&
        (!attribute ||
          (attributes.includes(attribute) && element.getAttribute(attribute)?.toLowerCase().includes(word))),
    )
  return index
    .filter((entry) => mayMatch(entry) && entry.element.isConnected && entry.element.matches(selector))
    .map(({ element }) => element)
}

function indexOf(page: Document): Entry[] {
  return [...page.querySelectorAll('*')].map((element) => ({
    element,
    tag: element.localName,
    attributes: element.getAttributeNames(),
  }))
}

interface Needs {
  tag?: string
  attribute?: string
  /** What the attribute's value holds, in small letters. */
  word: string
}

/** For each alternative of a selector, what an element can't match it without. */
function needsOf(selector: string): Needs[] {
  const outline = selector
    .replace(/\[([\w-]+)(?:[~^$*|]?="?([\w-]*))?[^\]]*\]/g, '[$1=$2]')
    .replace(/\([^()]*\)/g, '')
  return outline.split(/\s*,\s*/).map((alternative) => {
    const subject = alternative.split(/[\s>+~]+/).at(-1) ?? ''
    const [, sign, word = ''] = /(\.|#|(?<=\[)[\w-]+)=?([\w-]*)/.exec(subject) ?? []
    const attribute = sign === '.' ? 'class' : sign === '#' ? 'id' : sign
    return { tag: /^[\w-]+/.exec(subject)?.[0], attribute, word: word.toLowerCase() }
  })
}
