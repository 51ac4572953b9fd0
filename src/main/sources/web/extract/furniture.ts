import {
  all,
  childrenOf,
  classOf,
  comparable,
  follows,
  HEADINGS,
  isAlike,
  isBlock,
  isInSentence,
  nameSet,
  removeWhere,
  textOf,
} from './dom.ts'
import {
  bodyName,
  commentsName,
  contentsName,
  describingClass,
  furnitureHeading,
  furnitureName,
  noticeName,
  notesName,
  wordyName,
} from './furniture-names.ts'
import { findLeadText, holdsRunningText } from './lead-text.ts'
import { type Measures, measureElements, proseOf } from './measure.ts'
import { cardLinks } from './teasers.ts'

const furnitureRoles = nameSet(`
  navigation banner contentinfo complementary search dialog alertdialog menu menubar toolbar tablist tooltip`)
/** These are named after what they say, not after what they are. */
const namedByContent = nameSet('h1 h2 h3 h4 h5 h6 dt dd pre code math tr td th figcaption blockquote')
const MIN_ARTICLE_PROSE = 500
const MAX_NOTICE_PROSE = 900
const MAX_LABEL_LENGTH = 40
const MIN_RUNNING_IDS = 8
const MAX_RUNNING_ID = 9
/** More than a standfirst. */
const MIN_TEXT_PROSE = 300
/** With more of a page's text than this, the comments are what the page is for. */
const MAX_SHARE_OF_COMMENTS = 0.97

export function isMarkedAsBody(element: Element): boolean {
  if (element.getAttribute('itemprop')?.includes('articleBody')) return true
  return `${classOf(element)} ${element.id}`
    .toLowerCase()
    .split(/\s+/)
    .some((name) => bodyName.test(name))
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
  const sections = all(body.ownerDocument, HEADINGS).flatMap((heading) => {
    const section = heading.parentElement
    return section?.id && comparable(textOf(heading)).includes(comparable(section.id)) ? [section] : []
  })
  return new Set(sections.length > 2 ? sections : [])
}

/** Encyclopedias count their elements in letters, and the count spells a word now and then. */
function elementsWithRunningId(body: Element): Set<Element> {
  const counted = Map.groupBy(
    all(body, '[id]').filter(
      ({ id }) => id.length < MAX_RUNNING_ID && /[a-z]{2}/i.test(id) && !/\d\d?$/.test(id),
    ),
    ({ id }) => `${id.length} ${id.slice(0, -2)}`,
  )
  return new Set(
    counted
      .values()
      .filter((run) => run.length >= MIN_RUNNING_IDS)
      .flatMap((run) => run),
  )
}

/** Boxes of one kind may be numbered. */
const kindOf = (element: Element) => `${element.localName} ${classOf(element).replace(/\d+/g, '')}`

type Names = (element: Element) => string

function namesWithin(body: Element): Names {
  const hasNoNameInId = sectionsNamedByHeading(body).union(elementsWithRunningId(body))
  return (element) =>
    namedByContent.has(element.localName) ? '' : namesOf(element, !hasNoNameInId.has(element))
}

/**
 * Removes what says by its tag, role or name that it is not the article, unless the article is inside it. Gives how
 * much prose there was beside the comments.
 */
export function removeNamedFurniture(body: Element, titleHeading: Element | undefined): number {
  const namesFor = namesWithin(body)
  // First, because there may be more of them than of the article.
  removeComments(body, titleHeading, namesFor)

  const measure = measureElements(body)
  const marked = all(body, 'div, section, article').filter(
    (element) => measure(element).prose > 0 && isMarkedAsBody(element),
  )
  const articleTexts = marked.filter((element) => measure(element).prose > MIN_ARTICLE_PROSE / 2)
  const standsBesideArticle = (element: Element) =>
    articleTexts.length > 0 &&
    articleTexts.every(
      (text) => articleTexts[0]?.contains(text) && !text.contains(element) && !element.contains(text),
    )

  function isSuspect(element: Element): boolean {
    const { prose, text } = measure(element)
    const isMajor =
      prose > measure(body).prose * 0.4 || (text > measure(body).text * 0.9 && element.localName !== 'nav')
    if (isMajor && !standsBesideArticle(element)) return false
    if (marked.length === 1 && marked[0] && element !== marked[0] && element.contains(marked[0])) return false
    if (prose > 0 && titleHeading && element.contains(titleHeading)) return false
    return isFurniture(element, namesFor(element), measure)
  }

  const suspectsIn = (parent: Element): Element[] =>
    childrenOf(parent).flatMap((child) => (isSuspect(child) ? [child] : suspectsIn(child)))

  function takeOut(suspects: Element[]): void {
    const doubtful = suspects.filter(
      (element) =>
        isWriting(element, measure) &&
        !isFurnitureByKind(element, measure) &&
        (isLongWriting(element, measure) || !noticeName.test(namesFor(element))) &&
        !standsBesideArticle(element) &&
        (!titleHeading || follows(element, titleHeading)),
    )
    const spared = new Set(partsOfText({ suspects, doubtful, titleHeading, body }, namesFor, measure))
    for (const element of suspects) {
      if (spared.has(element)) {
        takeOut(suspectsIn(element))
        // The scorer would take it for what it is called, too.
        element.setAttribute('class', 'text')
      } else if (titleHeading && element.contains(titleHeading)) {
        // The title stays, for it tells where the text begins.
        element.replaceWith(titleHeading)
      } else {
        const line = element.localName === 'a' && element.closest('p, div, section')
        element.remove()
        // "Read also:", without what to read.
        if (line && textOf(line).length < MAX_LABEL_LENGTH && furnitureHeading.test(textOf(line)))
          line.remove()
      }
    }
  }
  takeOut(suspectsIn(body))
  return measure(body).prose
}

export function removeComments(
  body: Element,
  titleHeading: Element | undefined,
  namesFor = namesWithin(body),
): void {
  const pageLength = textOf(body).length
  // A single paragraph that is called "editor-comment" belongs to the text.
  const paragraphs = Map.groupBy(all(body, 'p[class*="-comment"]'), classOf)
  const isEditorsComment = (element: Element) =>
    /-comment(?:\s|$)/.test(classOf(element)) && paragraphs.get(classOf(element))?.length === 1
  const isNamed = (element: Element) =>
    isBlock(element) && commentsName.test(namesFor(element)) && !isEditorsComment(element)
  let measured: Measures | undefined

  /** An opinion piece is called a comment too, and a text may be "open for comments". */
  function isTextUnderTitle(element: Element): boolean {
    const mayBeText = element.textContent.length > MIN_TEXT_PROSE / 3 && all(element, 'p, br, div').length > 2
    if (!mayBeText || !titleHeading || !follows(element, titleHeading)) return false
    const next = element.nextElementSibling
    const isOneOfThread = /^comments?$/.test(element.id) || (next && isAlike(next, element) && isNamed(next))
    if (isOneOfThread) return false
    const measure = (measured ??= measureElements(body))
    const comments = all(element, 'div, section, article, li').filter(
      (inner) => isNamed(inner) && inner.querySelector('p'),
    )
    if (comments.length === 0) return holdsRunningText(element, measure)
    // They may stand in the same box, after the text.
    const lead = findLeadText(titleHeading, measure)
    return lead !== undefined && element.contains(lead) && !comments.some((inner) => inner.contains(lead))
  }

  removeWhere(body, (element) => {
    const isComments =
      isNamed(element) &&
      !element.contains(titleHeading ?? null) &&
      !element.querySelector('h1, main') &&
      element.localName !== 'main' &&
      ![element, ...all(element, 'div, section')].some(isMarkedAsBody) &&
      textOf(element).length < pageLength * MAX_SHARE_OF_COMMENTS
    if (!isComments || !isTextUnderTitle(element)) return isComments
    element.setAttribute('class', 'text')
    return false
  })
}

/** Some have this role for all that the tabs open. */
const holdsPanels = (element: Element, measure: Measures) =>
  element.getAttribute('role') === 'tablist' && measure(element).prose > measure(element).text / 2

/** A summary or a note of the author's, within the text. */
const isAuthorsNote = (element: Element, measure: Measures) =>
  element.getAttribute('role') === 'complementary' &&
  element.closest('[role=article]') !== null &&
  measure(element).prose > 0 &&
  measure(element).linked < measure(element).text / 3

const isFurnitureByKind = (element: Element, measure: Measures) =>
  element.localName === 'nav' ||
  (furnitureRoles.has(element.getAttribute('role') ?? '') &&
    !isLongWriting(element, measure) &&
    !isAuthorsNote(element, measure) &&
    !holdsPanels(element, measure)) ||
  (element.localName === 'footer' &&
    !notesName.test(namesOf(element, true)) &&
    !element.closest('blockquote, figure'))

/** Figures and dates in a box beside the text, which lead nowhere. */
export const isFactBox = (element: Element, measure: Measures): boolean =>
  measure(element).links === 0 && element.matches(':has(li, dd, td)') && !element.querySelector('form')

/** A table that stands between paragraphs. */
const isTableOfText = (element: Element, measure: Measures) =>
  element.querySelector('tr + tr, thead + tbody') !== null &&
  !element.querySelector('form, a[href] img') &&
  [element.previousElementSibling, element.nextElementSibling].some(
    (beside) => beside?.matches(`p, figure, ${HEADINGS}`) && measure(beside).text > 0,
  )

function isFurniture(element: Element, names: string, measure: Measures): boolean {
  if (isFurnitureByKind(element, measure)) return true
  const isBesideText = element.localName === 'aside' && /sidebar/.test(names)
  if (isBesideText && element.querySelector(HEADINGS) && isFactBox(element, measure)) return false
  const { localName } = element
  const { prose, text, linked, pictures } = measure(element)
  if (localName === 'footer' || notesName.test(names)) return false
  const hasSections = prose > 0 && linked < text / 3 && element.querySelector(`p, ${HEADINGS}`)
  const isContents = contentsName.test(names) && !hasSections
  if (!isContents && !furnitureName.test(names)) return false
  if (names.includes('embed') && element.querySelector('blockquote')) return false
  // A picture or a table that opens larger on a click.
  if (
    /popup|modal|tooltip/.test(names) &&
    ((pictures === 1 && text === 0) || (isTableOfText(element, measure) && !noticeName.test(names)))
  )
    return false
  if (localName === 'p' && prose > 0 && isOneOfMany(element)) return false
  // A word of a sentence that opens a tooltip, or that can be shared, is still a word of it.
  const isWord =
    !isBlock(element) && (isInSentence(element) || element.matches(':is(p, td, dd) > *, li > :not(a)'))
  return (
    !isWord ||
    (/sr-only|hidden|screen-?reader|noprint|share|timestamp|-count/.test(names) && localName !== 'a')
  )
}

/** More than a notice or a label says. */
function isLongWriting(element: Element, measure: Measures): boolean {
  const { prose, text, linked } = measure(element)
  return (
    prose > MAX_NOTICE_PROSE && prose > text / 2 && linked < text / 3 && !element.querySelector(cardLinks)
  )
}

function isWriting(element: Element, measure: Measures): boolean {
  const { prose, text, linked } = measure(element)
  if (prose <= text / 2 || linked >= text / 3) return false
  return holdsRunningText(element, measure) || !element.querySelector(`form, ${cardLinks}`)
}

interface Accused {
  body: Element
  titleHeading: Element | undefined
  suspects: Element[]
  /** Those of them that read like the article. */
  doubtful: Element[]
}

/** What a word in its name does not condemn: without it too little would be left under the title. */
function partsOfText(
  { body, titleHeading, suspects, doubtful }: Accused,
  namesFor: Names,
  measure: Measures,
): Element[] {
  let home = titleHeading ?? body
  while (home !== body && measure(home).prose < MIN_ARTICLE_PROSE) home = home.parentElement ?? body
  const near = doubtful.filter((element) => home.contains(element))
  const left =
    measure(home).prose -
    proseOf(
      suspects.filter((element) => home.contains(element)),
      measure,
    )
  if (left < MIN_TEXT_PROSE && proseOf(near, measure) > left * 2) return near

  const areTextTogether = (kin: Element[]) =>
    kin.length > 1 &&
    proseOf(kin, measure) >= MIN_ARTICLE_PROSE &&
    new Set(kin.map(textOf)).size === kin.length &&
    kin.every((element) => near.includes(element) && all(element, 'p').length > 1)

  return [...Map.groupBy(doubtful, kindOf).values()].flatMap((kin) => {
    // Advertisements, bars and menus have no paragraphs.
    if (
      !kin.some((element) => wordyName.test(namesFor(element))) &&
      (kin.some((element) => holdsRunningText(element, measure) || isLongWriting(element, measure)) ||
        areTextTogether(kin))
    )
      return kin
    const isMajor =
      proseOf(kin, measure) > left && kin.length > 1 && kin.every((element) => near.includes(element))
    const areCards = kin.every(
      (element) => measure(element).links > 0 && measure(element).prose < MIN_TEXT_PROSE,
    )
    return isMajor && !areCards ? kin : []
  })
}

/** Some sites give every paragraph of the text a name, such as that of the plan that pays for it. */
function isOneOfMany(paragraph: Element): boolean {
  const kin = paragraph.parentElement ? childrenOf(paragraph.parentElement) : []
  return kin.filter((other) => other.localName === 'p' && classOf(other) === classOf(paragraph)).length > 2
}
