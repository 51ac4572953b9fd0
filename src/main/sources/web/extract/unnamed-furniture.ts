import {
  all,
  announcesNext,
  childrenOf,
  classOf,
  follows,
  HEADINGS,
  isBlock,
  isHeading,
  isInSentence,
  outermostWrapper,
  removeWhere,
  textOf,
} from './dom.ts'
import {
  commentsHeading,
  controlLabels,
  furnitureHeading,
  furnitureLine,
  notesName,
  replyLabel,
} from './furniture-names.ts'
import { isFactBox } from './furniture.ts'
import { findLeadText } from './lead-text.ts'
import { isMostlyLinks, measureElements, proseOf } from './measure.ts'
import { findNotes } from './notes.ts'
import { cardLinks, teaserTests } from './teasers.ts'

const MAX_LABEL_WEIGHT = 100
/** Hangs on the last sentence of an article. */
const wayBack = /^返回\S{2,4}[，,]\s?查看更多$/

/** Removes from an article what only its shape or its label gives away: lists of other pages, forms, notices. */
export function removeUnnamedFurniture(article: Element, titleHeading: Element | undefined): void {
  removeThreads(article, titleHeading)
  const measure = measureElements(article)
  const { closingCards, isPlug, isPointer, isTeaserList } = teaserTests(article.ownerDocument, measure)
  const leadText = findLeadText(titleHeading, measure)
  const isMinor = (element: Element) =>
    measure(element).prose <= measure(article).prose * 0.3 &&
    measure(element).text < measure(article).text / 2

  function leadsAway(element: Element): boolean {
    const { links, prose, text } = measure(element)
    const hasSteps = all(element, 'ol, ul').some(
      (list) => measure(list).links === 0 && measure(list).prose > MAX_LABEL_WEIGHT,
    )
    return (
      links > 0 &&
      !hasSteps &&
      (isMostlyLinks(measure(element)) ||
        (prose < links * 200 && element.querySelector(cardLinks) !== null && text > 0))
    )
  }

  /** Links that no heading makes a part of the text. */
  function isLinkBar(box: Element): boolean {
    const { prose, links } = measure(box)
    const [icon, label] = all(box, 'a')
    const isLabelWithIcon = links === 2 && icon?.querySelector('img.inline') && textOf(box) === textOf(label)
    if (
      prose > 0 ||
      links < 2 ||
      isLabelWithIcon ||
      !isMostlyLinks(measure(box)) ||
      box.querySelector('table, dl, code, p')
    )
      return false
    const above = box.querySelector('li') && box.previousElementSibling
    const isAnnounced =
      above &&
      (announcesNext(above) ||
        textOf(above) === textOf(isHeading(above) ? above : (above.querySelector(HEADINGS) ?? box)))
    return !isAnnounced && !childrenOf(box).some((child) => isHeading(child) && !measure(child).linked)
  }

  /** All that is left of a player or of a drawing. */
  function isOrphanCaption(figure: Element): boolean {
    const caption = figure.localName === 'figure' && figure.querySelector('figcaption')
    return Boolean(caption && measure(caption).text === measure(figure).text && !figure.querySelector('img'))
  }
  const orphanProse = proseOf(all(article, 'figure').filter(isOrphanCaption), measure)
  const hasTextInCaptions = orphanProse > measure(article).prose / 3

  /** The words on buttons and counters, which pages build of any element. */
  function isControl(element: Element): boolean {
    const { text, pictures } = measure(element)
    if (text === 0 || text > MAX_LABEL_WEIGHT || pictures > 0 || !controlLabels.test(textOf(element)))
      return false
    if (
      !element.matches('div, span, a, p, section') ||
      element.closest('table, pre, code, li, dl, blockquote')
    )
      return false
    // In bold, the words are a heading, while a number is still a counter.
    if (isBlock(element))
      return !all(element, `${HEADINGS}, b, strong`).some((bold) => /[^\P{L}万]/u.test(textOf(bold)))
    // Within a line, the same words may be those of a heading.
    const line = element.parentElement
    if (!line) return false
    if (isHeading(line))
      return measure(line).text > text && /edit|btn|button|audio|tts/i.test(classOf(element))
    const isButton = element.localName === 'a' || line.querySelector(HEADINGS) !== null
    return isButton && !isInSentence(element) && line.matches('div, section') && measure(line).prose === 0
  }

  /** Whether nothing is left under a heading but the next one. */
  function isFollowedByItsLike(heading: Element): boolean {
    let next = heading.nextElementSibling
    while (next && measure(next).text === 0) next = next.nextElementSibling
    const other = next?.localName === heading.localName ? next : next?.querySelector(heading.localName)
    return isHeading(heading) && Boolean(other) && textOf(next).startsWith(textOf(other))
  }

  const labelled = new Set<Element>()
  function isFurniture(element: Element): boolean {
    if (labelled.has(element) || (!hasTextInCaptions && isOrphanCaption(element))) return true
    const { localName } = element
    const { text, prose, pictures, links } = measure(element)
    if (!isBlock(element)) return isControl(element) || (localName === 'a' && wayBack.test(textOf(element)))
    const isInStructure = () => element.closest('table, pre, figure, blockquote, li, dl')
    const cards = leadText ? closingCards(element, leadText) : []
    if (cards.length > 0 && !isInStructure()) for (const card of cards) card.remove()
    if (isControl(element)) return true
    if (element === titleHeading || !isMinor(element) || isInStructure()) return false
    if (localName === 'form' || isTeaserList(element) || isPlug(element) || isPointer(element)) return true
    if (
      localName === 'aside' &&
      (isMostlyLinks(measure(element)) || prose === 0) &&
      !element.querySelector('blockquote') &&
      !notesName.test(classOf(element)) &&
      !isFactBox(element, measure)
    )
      return pictures === 0 || links > 0

    // "Previous: …", "Next: …"
    const items = element.matches('ul, ol') ? childrenOf(element) : []
    if (items.length > 0 && items.every((item) => furnitureLine.test(textOf(item)))) return true

    const label = text < MAX_LABEL_WEIGHT * 2 ? textOf(element) : ''
    if (!pictures && !isHeading(element) && furnitureLine.test(label)) return true
    if (furnitureHeading.test(label)) {
      if (isMostlyLinks(measure(element)) && !isHeading(element)) return true
      for (let next = element.nextElementSibling; next; next = next.nextElementSibling) {
        if (measure(next).text > 0 && (!leadsAway(next) || next.contains(leadText ?? null))) break
        if (measure(next).text > 0) labelled.add(element)
        if (labelled.has(element)) labelled.add(next)
      }
      return labelled.has(element) || !element.nextElementSibling || isFollowedByItsLike(element)
    }
    if (
      !element.matches('div, section, aside, header, article') ||
      notesName.test(`${classOf(element)} ${element.id}`)
    )
      return false
    return isLinkBar(element)
  }

  const notes = findNotes(article)
  removeWhere(article, (element) => {
    if (!isFurniture(element) || notes.some((box) => box.contains(element))) return false
    if (titleHeading && element.contains(titleHeading)) element.before(titleHeading)
    return true
  })
}

/** What readers wrote after the text. A manual may have a section on comments too, but nobody can reply to that. */
export function removeThreads(article: Element, titleHeading: Element | undefined): void {
  const isLabel = (element: Element) =>
    element.textContent.length < MAX_LABEL_WEIGHT && commentsHeading.test(textOf(element))
  for (const label of all(article, `${HEADINGS}, div, p`).filter(isLabel)) {
    if (!label.isConnected || !follows(label, titleHeading)) continue
    const isCounted = /\d/.test(textOf(label))
    if (!isCounted && !isHeading(label)) continue
    const heading = isHeading(label) ? label : outermostWrapper(label)
    const siblings = heading.parentElement ? childrenOf(heading.parentElement) : []
    const thread = siblings.slice(siblings.indexOf(heading))
    const replies = thread
      .flatMap((part) => all(part, 'a, span'))
      .filter((one) => replyLabel.test(textOf(one)))
    if (replies.length < 2 && !isCounted) continue
    const measure = measureElements(article)
    const leadText = findLeadText(titleHeading, measure)
    const prose = proseOf(thread, measure)
    const isAfterText = leadText
      ? !follows(leadText, heading) && !thread.some((part) => part.contains(leadText))
      : prose < measure(article).prose / 2
    if (isAfterText) for (const part of thread) part.remove()
  }
}
