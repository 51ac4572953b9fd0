import { textWeight } from '#main/sources/web/page-signs.ts'
import {
  all,
  childrenOf,
  comparable,
  follows,
  HEADINGS,
  isBlock,
  isHeading,
  standsAlone,
  textOf,
} from './dom.ts'
import { datePattern } from './furniture-names.ts'
import { isMostlyLinks, measureElements } from './measure.ts'

const MAX_TITLE_WEIGHT = 900
/** A warning or a law says little without the days on which it holds. */
const validity = /gültig|\bvalid\b|in force|en vigueur|vigente|有效|生效|施行|有効/i
/** Over the day of an event, which is no detail either. */
const eventDay =
  /^(?:date (?:and|&) time|when|wann|datum und (?:uhr)?zeit|fecha y hora|cuándo|date et heure|quand|когда|дата и время|(?:开始|活动|举办)时间|(?:開催)?日時|일시)\s?[:：]?$/iu
/** Of notices on how a site pays for itself. */
const MAX_PROSE_ABOVE_TITLE = 260
const MAX_META_WEIGHT = 120
/** Of what a line says beside the date and the author: "Published", "Staff writer". */
const MAX_REST_LENGTH = 36
/** Of "Written by". */
const MAX_LABEL_WEIGHT = 20
/** By then the text has begun, even if the first of them was only a summary. */
const PARAGRAPHS_OF_START = 2
const structures = 'table, pre, blockquote, dl, ul, ol'
const dates = new RegExp(datePattern, 'giu')
const clockTimes = /\d{1,2}[:.]\d{2}(?:[:.]\d{2})?/g
const sentence = /[。！？]|(?<![ap]\.m|\d{4}\. ?\d{1,2}\. ?\d{1,2})[.!?](?:\s?\[\d+\])?$/i
/** A translator is named nowhere else. */
const translation = /[译譯]|翻訳|번역|translat|übersetz|traduc|traduit|tradotto|перевод/i
export const emblem = /avatar|auth?or|auteur|portrait|logo/i

/** Tells the page's title from other headings after the scorer has made elements anew. */
export const TITLE_MARK = 'data-is-title'

/** Takes out an article's title, which the reader shows itself, and what stands above it. */
export function removeTitle(article: Element, titles: string[], leadImageUrl: string | undefined): void {
  const measure = measureElements(article)
  let proseAbove = 0
  function find(parent: Element): Element | undefined {
    for (const child of childrenOf(parent)) {
      const { text, prose, pictures } = measure(child)
      if (child.hasAttribute(TITLE_MARK)) return child
      const isLine = text < MAX_TITLE_WEIGHT && pictures === 0 && standsAlone(child)
      if (isLine && titles.includes(comparable(textOf(child)))) return child
      const found = child.matches(structures) ? undefined : find(child)
      if (found) return found
      if (!childrenOf(child).some(isBlock)) proseAbove += prose
      if (proseAbove > MAX_PROSE_ABOVE_TITLE) return undefined
    }
    return undefined
  }
  // Some pages have one for narrow screens too.
  for (let title = find(article); title; title = find(article)) {
    if (title.matches(`[${TITLE_MARK}], :has([${TITLE_MARK}])`)) removeAbove(title, article, leadImageUrl)
    title.remove()
    proseAbove = 0
  }
}

/** Paths, menus and notices. The last picture may be the article's. */
function removeAbove(title: Element, article: Element, leadImageUrl: string | undefined): void {
  const above = all(article, 'img').filter((image) => follows(title, image))
  const picture =
    above.find((image) => image.getAttribute('src') === leadImageUrl) ??
    above.findLast(
      (image) =>
        !image.matches('a img, .inline, [data-shown-width]') &&
        !/\b(?:logo|avatar)\b/i.test(image.getAttribute('alt') ?? ''),
    )
  const figure = picture?.closest('figure')
  for (let at = title; at !== article && at.parentElement; at = at.parentElement)
    while (at.previousSibling) at.previousSibling.remove()
  if (picture) title.before(figure && !figure.contains(title) ? figure : picture)
}

/** Under its heading, or together with it. */
export const isEventDay = (element: Element): boolean =>
  [element.previousElementSibling, ...all(element, HEADINGS)].some((label) => eventDay.test(textOf(label)))

/** Takes out the lines on the date and the author, which the reader shows itself, up to an article's first words. */
export function removeDetails(article: Element, author: string | undefined, opening: string[]): void {
  const measure = measureElements(article)
  const byline = comparable(author ?? '')
  let paragraphs = 0

  const isEmblem = (image: Element): boolean => {
    const name = image.getAttribute('alt') ?? ''
    return (
      image.hasAttribute('data-shown-width') ||
      emblem.test(name) ||
      (byline !== '' && comparable(name) === byline)
    )
  }

  function isDetail(element: Element): boolean {
    const { text, linked, pictures } = measure(element)
    if (text === 0 || text >= MAX_META_WEIGHT || text > measure(article).text / 2) return false
    const line = textOf(element)
    if (all(element, '*').some(isBlock) && opening.some((text) => comparable(line).includes(text)))
      return false
    if (sentence.test(line) || isEventDay(element) || validity.test(line)) return false
    if (pictures === 0 && /^[\s/|·•>»,;-]+$/.test(line)) return true
    const rest = comparable(line.replace(dates, '').replace(clockTimes, '')).replace(byline, '')
    const isOnDay =
      datePattern.test(line) || element.querySelector('time') !== null || /\d min(?:ute)?s? read$/i.test(line)
    if (isHeading(element) || element.querySelector('pre, math')) return isOnDay && rest === ''
    const isShort = rest.length <= MAX_REST_LENGTH
    const namesAuthor = byline !== '' && comparable(line).includes(byline)
    if (pictures > 0 || element.localName === 'figure')
      return isShort && (isOnDay || namesAuthor) && all(element, 'img').every(isEmblem)
    const isName = namesAuthor && textWeight(rest) <= MAX_LABEL_WEIGHT && !translation.test(line)
    return (isShort && isOnDay) || isName || (linked === text && !element.matches(structures))
  }

  /** A list of few words is text as well, unless it is one of links. */
  const hasBegun = (element: Element) => {
    const own = measure(element)
    return own.prose > 0 || (element.matches('ul, ol') && !isMostlyLinks(own))
  }

  /** Whether the text has begun. */
  function trim(parent: Element): boolean {
    for (const child of childrenOf(parent).filter(standsAlone)) {
      if (isDetail(child)) child.remove()
      else if (
        child.matches('figure, [class*=caption i]') ||
        (measure(child).text < MAX_META_WEIGHT && isEventDay(child))
      )
        continue
      else if (!child.matches(structures) && all(child, '*').some(isBlock)) {
        if (trim(child)) return true
      } else if (hasBegun(child) && ++paragraphs >= PARAGRAPHS_OF_START) return true
    }
    return false
  }
  trim(article)
}
