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
  const mayMatch = (entry: Entry) =>
    needs.some(
      ({ tag, attribute }) =>
        (!tag || tag === entry.tag) && (!attribute || entry.attributes.includes(attribute)),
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

/** For each alternative of a selector, a tag and an attribute without which no element matches it. */
function needsOf(selector: string): { tag?: string; attribute?: string }[] {
  const outline = selector.replace(/\[([\w-]+)[^\]]*\]/g, '[$1]').replace(/\([^()]*\)/g, '')
  return outline.split(/\s*,\s*/).map((alternative) => {
    const subject = alternative.split(/[\s>+~]+/).at(-1) ?? ''
    return {
      tag: /^[\w-]+/.exec(subject)?.[0],
      attribute: subject.includes('.')
        ? 'class'
        : subject.includes('#')
          ? 'id'
          : /\[(.+?)\]/.exec(subject)?.[1],
    }
  })
}
