import { isElement } from '#core/page/nodes.ts'
import { all, childrenOf, classOf, comparable, HEADINGS, isBlock, isHeading, rename, textOf } from './dom.ts'
import { allOriginal } from './page-index.ts'
import { datePattern } from './furniture-names.ts'
import { measureElements } from './measure.ts'
import type { PageFacts } from './page-facts.ts'

const standfirstName =
  /standfirst|\bintro|sub-?(?:title|head)|\b(?:dek|deck|lead|lede|summary|chapo|abstract)\b/i
const MAX_OPENING_ELEMENTS = 150
const MAX_META_WEIGHT = 120

export function findTitleHeading(page: Document, title: string): Element | undefined {
  const wanted = comparable(title)
  const headings = allOriginal(page, 'h1, h2, h3').filter((heading) => comparable(textOf(heading)) === wanted)
  return headings.find(({ localName }) => localName === 'h1') ?? headings[0]
}

/** Copies of the standfirst and the lead picture, which pages put with the title and not with the text. */
export function collectOpening(
  heading: Element | undefined,
  { excerpt = '', leadImageUrl }: PageFacts,
): Node[] {
  const opening: Element[] = []
  const leadFile = leadImageUrl && URL.parse(leadImageUrl)?.pathname
  const after = (element: Element): Element | null =>
    element.nextElementSibling ?? (element.parentElement && after(element.parentElement))
  let element = heading ? after(heading) : null
  for (let seen = 0; element && seen < MAX_OPENING_ELEMENTS; seen++) {
    const isLeaf = isBlock(element) && !childrenOf(element).some(isBlock)
    const text = isLeaf ? textOf(element) : ''
    const names = `${classOf(element)} ${element.id} ${element.parentElement && classOf(element.parentElement)}`
    const isStandfirst =
      text.length > (isHeading(element) ? 10 : 30) &&
      (standfirstName.test(names) || comparable(text) === comparable(excerpt))
    const isPicture =
      element.localName === 'figure'
        ? element.querySelector('img:not(.inline)') !== null
        : element.localName === 'img' && URL.parse(element.getAttribute('src') ?? '')?.pathname === leadFile
    if (isStandfirst || isPicture) opening.push(element)
    else if (text.length > MAX_META_WEIGHT) break
    element = (!isStandfirst && !isPicture && element.firstElementChild) || after(element)
  }
  return opening.slice(0, 2).map((found) => found.cloneNode(true))
}

/** Lets an article begin with its opening and not with its title, date and author, which the reader shows itself. */
export function trimEdges(article: Element, opening: Node[], { title, byline }: PageFacts): void {
  const measure = measureElements(article)
  const names = [title, byline ?? ''].map(comparable)

  function trimStart(parent: Element): boolean {
    for (const child of childrenOf(parent).filter(standsAlone)) {
      const { text, linked, pictures } = measure(child)
      if (child.matches('figure, table, pre, blockquote, dl, [class*=caption i]')) continue
      const line = text < MAX_META_WEIGHT * 3 ? textOf(child) : ''
      const isLabel =
        !pictures &&
        !isHeading(child) &&
        text > 0 &&
        text < MAX_META_WEIGHT &&
        !/[.!?。！？]$/.test(line) &&
        !child.querySelector(`${HEADINGS}, pre, math, li`)
      const isMeta =
        isLabel &&
        (datePattern.test(line) ||
          linked === text ||
          child.querySelector('time') ||
          (names[1] && comparable(line).includes(names[1])))
      if (
        text < measure(article).text / 2 &&
        (isMeta || (line && !pictures && comparable(line) === names[0]))
      )
        child.remove()
      else if (
        childrenOf(child).some(isBlock) && !child.matches('ul, ol')
          ? trimStart(child)
          : measure(child).prose > 0
      )
        return true
    }
    return false
  }
  trimStart(article)

  const [text, sources] = [textOf(article), new Set(all(article, 'img').map(sourceOf))]
  const missing = opening.filter(isElement).filter((element) => {
    const image = element.localName === 'img' ? element : element.querySelector('img')
    return image ? !sources.has(sourceOf(image)) : !text.includes(textOf(element).slice(0, 60))
  })
  article.prepend(...missing.map((element) => (isHeading(element) ? rename(element, 'p') : element)))
}

const standsAlone = (element: Element) =>
  isBlock(element) ||
  ([element.previousSibling, element.nextSibling].every(
    (beside) => !beside || isElement(beside) || !textOf(beside),
  ) &&
    [element.previousElementSibling, element.nextElementSibling].every(
      (beside) => !beside || isBlock(beside),
    ))

const sourceOf = (image: Element) => image.getAttribute('src')?.replace(/\?.*/, '')
