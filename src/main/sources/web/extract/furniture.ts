import { isText } from '#core/page/nodes.ts'
import {
  all,
  childrenOf,
  classOf,
  comparable,
  HEADINGS,
  isBlock,
  isHeading,
  nameSet,
  removeWhere,
  rename,
  textOf,
} from './dom.ts'
import { allOriginal } from './page-index.ts'
import {
  bodyName,
  commentsName,
  describingClass,
  furnitureHeading,
  furnitureLine,
  furnitureName,
  notesName,
} from './furniture-names.ts'
import { type Measure, measureElements } from './measure.ts'

const neverShown = nameSet(`
  script style link template noscript svg canvas iframe object embed video audio button input select textarea
  dialog map`)
const furnitureRoles = nameSet(`
  navigation banner contentinfo complementary search dialog alertdialog menu menubar toolbar tablist tooltip`)
/** These are named after what they say, not after what they are. */
const namedByContent = nameSet('h1 h2 h3 h4 h5 h6 dt dd pre code math tr td th figcaption blockquote')
const cardLinks = ':is(h2, h3, h4, h5) a, a :is(h2, h3, h4, h5, img:not(.inline))'
const hidingStyle = /(?:^|;)\s*(?:display\s*:\s*none|visibility\s*:\s*hidden)/i
const hidingClass = /(?:^|\s)(?:hidden|hide|d-none|is-hidden)(?:\s|$)/
/** Shows on wide screens what a hiding class hides on narrow ones. */
const showingClass = /(?::|\bd-\w+-)(?:block|flex|grid|inline|table|contents)/
const MAX_LABEL_WEIGHT = 100
const MIN_ARTICLE_PROSE = 500
const MIN_HEADLINE_WEIGHT = 35
const MAX_TEASER_WEIGHT = 600
/** With more of a page's text than this, the comments are what the page is for. */
const MAX_SHARE_OF_COMMENTS = 0.97

export function isMarkedAsBody(element: Element): boolean {
  if (element.getAttribute('itemprop')?.includes('articleBody')) return true
  return `${classOf(element)} ${element.id}`
    .toLowerCase()
    .split(/\s+/)
    .some((name) => bodyName.test(name))
}

/** Removes what a reader would not see. Text that only waits for a script to show it stays. */
export function removeUnseen(body: Element): void {
  for (const term of allOriginal(body.ownerDocument, 'p button')) if (isInSentence(term)) rename(term, 'span')
  removeWhere(body, ({ localName }) => neverShown.has(localName))
  const measure = measureElements(body)
  removeWhere(body, (element) => {
    const isHidden =
      hidingStyle.test(element.getAttribute('style') ?? '') ||
      (hidingClass.test(classOf(element)) &&
        !showingClass.test(classOf(element)) &&
        !measure(element).pictures) ||
      (element.hasAttribute('hidden') && element.getAttribute('hidden') !== 'until-found') ||
      (element.getAttribute('aria-hidden') === 'true' && !measure(element).pictures)
    if (isHidden && measure(element).prose <= measure(body).prose / 2) return true
    if (isHidden) element.removeAttribute('style')
    element.removeAttribute('hidden')
    element.removeAttribute('aria-hidden')
    return false
  })
}

function namesOf(element: Element, withId: boolean): string {
  const names = classOf(element)
    .split(/\s+/)
    .filter((name) => !describingClass.test(name))
  return [
    ...names,
    withId ? element.id : '',
    element.getAttribute('data-testid') ?? element.getAttribute('data-component') ?? '',
    element.localName.includes('-') ? element.localName : '',
  ]
    .join(' ')
    .replace(/([a-z])([A-Z])/g, '$1-$2')
    .toLowerCase()
}

/** Manuals make the id of each section from its heading, and a section may well be about comments or sharing. */
export function sectionsNamedByHeading(body: Element): Set<Element> {
  const sections = allOriginal(body.ownerDocument, HEADINGS).flatMap((heading) => {
    const section = heading.parentElement
    return section?.id && comparable(textOf(heading)).includes(comparable(section.id)) ? [section] : []
  })
  return new Set(sections.length > 2 ? sections : [])
}

/** Removes what says by its tag, role or name that it is not the article, unless the article is inside it. */
export function removeNamedFurniture(body: Element, titleHeading: Element | undefined): void {
  const sections = sectionsNamedByHeading(body)
  const namesFor = (element: Element) =>
    namedByContent.has(element.localName) ? '' : namesOf(element, !sections.has(element))

  const pageLength = textOf(body).length
  // First, because there may be more of them than of the article.
  removeWhere(
    body,
    (element) =>
      isBlock(element) &&
      commentsName.test(namesFor(element)) &&
      !element.contains(titleHeading ?? null) &&
      !element.querySelector('h1, main') &&
      element.localName !== 'main' &&
      ![element, ...all(element, 'div, section')].some(isMarkedAsBody) &&
      textOf(element).length < pageLength * MAX_SHARE_OF_COMMENTS,
  )

  const measure = measureElements(body)
  const articleTexts = allOriginal(body.ownerDocument, 'div, section, article').filter(
    (element) => measure(element).prose > MIN_ARTICLE_PROSE / 2 && isMarkedAsBody(element),
  )
  const standsBesideArticle = (element: Element) =>
    articleTexts.length > 0 &&
    articleTexts.every(
      (text) => articleTexts[0]?.contains(text) && !text.contains(element) && !element.contains(text),
    )
  removeWhere(body, (element) => {
    const { localName } = element
    const { prose, text, pictures } = measure(element)
    const isMajor =
      prose > measure(body).prose * 0.4 || (text > measure(body).text * 0.9 && localName !== 'nav')
    if (isMajor && !standsBesideArticle(element)) return false
    if (prose > MIN_ARTICLE_PROSE && titleHeading && element.contains(titleHeading)) return false
    if (localName === 'nav' || furnitureRoles.has(element.getAttribute('role') ?? '')) return true
    const names = namesFor(element)
    if (notesName.test(names)) return false
    if (localName === 'footer') return !element.closest('blockquote, figure')
    if (!furnitureName.test(names)) return false
    if (localName === 'table' && element.querySelector('th') && !/nav|sidebar/.test(names)) return false
    if (names.includes('embed') && element.querySelector('blockquote')) return false
    // A picture that opens larger on a click.
    if (pictures === 1 && text === 0 && /popup|modal|tooltip/.test(names)) return false
    if (localName === 'p' && prose > 0 && isOneOfMany(element)) return false
    // A word of a sentence that opens a tooltip, or that can be shared, is still a word of it.
    const isWord = !isBlock(element) && (isInSentence(element) || element.parentElement?.matches('p, td, dd'))
    return (
      !isWord || (/sr-only|hidden|screen-?reader|noprint|share|timestamp/.test(names) && localName !== 'a')
    )
  })
}

const isWords = (node: Node | null) => node !== null && isText(node) && /[\p{L}\p{N}]/u.test(node.data)

const isInSentence = (element: Element) => [element.previousSibling, element.nextSibling].some(isWords)

/** Some sites give every paragraph of the text a name, such as that of the plan that pays for it. */
function isOneOfMany(paragraph: Element): boolean {
  const kin = paragraph.parentElement ? childrenOf(paragraph.parentElement) : []
  return kin.filter((other) => other.localName === 'p' && classOf(other) === classOf(paragraph)).length > 2
}

const isMostlyLinks = ({ text, linked }: Measure) => linked > text / 2

/** Removes from an article what only its shape or its label gives away: lists of other pages, forms, notices. */
export function removeUnnamedFurniture(article: Element): void {
  const measure = measureElements(article)
  const { hostname } = new URL(article.ownerDocument.URL)
  const isMinor = (element: Element) =>
    measure(element).prose <= measure(article).prose * 0.3 &&
    measure(element).text < measure(article).text / 2

  function leadsAway(element: Element): boolean {
    const { links, prose, text } = measure(element)
    return (
      links > 0 &&
      (isMostlyLinks(measure(element)) ||
        (prose < links * 200 && element.querySelector(cardLinks) !== null && text > 0))
    )
  }

  /** A card for another page of the site: its linked title or picture, and a few lines. */
  function isTeaser(card: Element): boolean {
    const { text, linked } = measure(card)
    const link = linked > 0 && text < MAX_TEASER_WEIGHT && card.querySelector(cardLinks)?.closest('a')
    const target = link ? URL.parse(link.getAttribute('href') ?? '') : null
    return target?.hostname === hostname && !/\.(jpe?g|png|gif|webp)$/i.test(target.pathname)
  }

  function isTeaserList(list: Element): boolean {
    const cards = childrenOf(list).filter((child) => measure(child).text > 0 && !isHeading(child))
    return cards.length > 1 && cards.every(isTeaser)
  }

  /** Headlines of the same site, set between two paragraphs of which the first does not announce them. */
  function isPlug(line: Element): boolean {
    const { text, linked, links, pictures } = measure(line)
    const isHeadline =
      links > 0 && pictures === 0 && linked >= links * MIN_HEADLINE_WEIGHT && text <= linked + 10
    if (!isHeadline || !line.matches(links === 1 ? 'p, div, ul' : 'ul')) return false
    const [before, after] = [line.previousElementSibling, line.nextElementSibling]
    const isInText =
      before &&
      after &&
      measure(before).prose > 0 &&
      measure(after).prose > 0 &&
      !/[:：]$/.test(textOf(before))
    const target = URL.parse(line.querySelector('a[href]')?.getAttribute('href') ?? '')
    return (
      Boolean(isInText) &&
      target?.hostname === hostname &&
      !line.querySelector('code') &&
      !/\.(?!s?html?$)\w+$/.test(target.pathname)
    )
  }

  /** Links that no heading makes a part of the text. */
  function isLinkBar(box: Element): boolean {
    const { prose, links } = measure(box)
    if (prose > 0 || links < 2 || !isMostlyLinks(measure(box)) || box.querySelector('table, dl, code, p'))
      return false
    const above = box.querySelector('li') && box.previousElementSibling
    const isUnderHeading =
      above && textOf(above) === textOf(above.localName === 'h2' ? above : (above.querySelector('h2') ?? box))
    return !isUnderHeading && !childrenOf(box).some((child) => isHeading(child) && !measure(child).linked)
  }

  /** All that is left of a player or of a drawing. */
  function isOrphanCaption(figure: Element): boolean {
    const caption = figure.localName === 'figure' && figure.querySelector('figcaption')
    return Boolean(caption && measure(caption).text === measure(figure).text && !figure.querySelector('img'))
  }

  const labelled = new Set<Element>()
  removeWhere(article, (element) => {
    if (labelled.has(element) || isOrphanCaption(element)) return true
    const { localName } = element
    const { text, prose, pictures, links } = measure(element)
    if (!isBlock(element) || !isMinor(element) || element.closest('table, pre, figure, blockquote, li, dl'))
      return false
    if (localName === 'form' || isTeaserList(element) || isPlug(element)) return true
    if (
      localName === 'aside' &&
      (isMostlyLinks(measure(element)) || prose === 0) &&
      !notesName.test(classOf(element))
    )
      return pictures === 0 || links > 0

    const label = text < MAX_LABEL_WEIGHT * 2 ? textOf(element) : ''
    if (!pictures && !isHeading(element) && furnitureLine.test(label)) return true
    if (furnitureHeading.test(label)) {
      if (isMostlyLinks(measure(element)) && !isHeading(element)) return true
      for (let next = element.nextElementSibling; next; next = next.nextElementSibling) {
        if (measure(next).text > 0 && !leadsAway(next)) break
        if (measure(next).text > 0) labelled.add(element)
        if (labelled.has(element)) labelled.add(next)
      }
      return labelled.has(element) || !element.nextElementSibling
    }
    if (
      !element.matches('div, section, aside, header, article') ||
      notesName.test(`${classOf(element)} ${element.id}`)
    )
      return false
    return isLinkBar(element)
  })
}
