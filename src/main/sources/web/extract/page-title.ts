import { resolveHttpUrl } from '#core/reader/urls.ts'
import { textWeight } from '#main/sources/web/page-signs.ts'
import { all, comparable, follows, textOf } from './dom.ts'

const square = '[\\u2018-\\u201d\\u3000-\\u9fff\\uac00-\\ud7af\\uff00-\\uffef]'
const squareText = /[\u3040-\u9fff\uac00-\ud7af]/
const separator = new RegExp(
  [
    '(?<!\\s)\\s+[|\\-–—·•»«›‹/\\\\>~:_]\\s+',
    '(?:(?<!\\s)\\s+)?(?:[|｜丨]|::\\s|——|--)\\s*',
    // Not the hyphen of a type such as 歼-20, nor the line in a name from a program.
    `(?<=${square})\\s?(?:_|[-－—](?!\\d+(?![\\da-z])))\\s?`,
    `[_-](?=${square})`,
    `(?<=${square}.{0,40}[^_\\s])_(?=[A-Z\\d][A-Za-z\\d]*(?:${square}|$))`,
  ].join('|'),
  'g',
)
/** How the names of sites and of their sections end. */
const placeName =
  /(?:[网網]站?|[频頻]道|首[页頁]|中心|[日晚时時周快][报報]|新[闻聞]|资讯|博客|[论論][坛壇]|社区|专栏|百科|门户|在线|之家|政府|\.(?:com|cn|net|org))[)）]?$/i
/** What a template calls every page. */
const placeholder =
  /^(?:(?:文章|新闻|资讯|内容|信息)?(?:详情|正文)页?|无标题(?:文档)?|untitled(?: document| page)?|document|\S+\.(?:xml|html?|docx?|pdf|indd)|\$?\{.*\})$/i
const institutionName = /(?:大[学學]|[学學医醫]院|公司|集[团團]|委员会|协会|[局厅])$/
/** Sections and a site, joined as in Chinese titles. The parts of a name from a program look the same. */
const latinChain = /(?:_[A-Z][^_]*)+$/
const homeLinks = 'a[href="/"], a[rel~=home]'
const quote = /^\s?["'“「]/
const MAX_TITLE_LENGTH = 300
const MAX_PLACE_WEIGHT = 36
const MAX_PLACE_NAME_WEIGHT = 60
const MIN_PARAGRAPH_WEIGHT = 120
const MIN_HEADLINE_LENGTH = 8

export interface TitleSources {
  /** What the page says of itself, the most trusted first. */
  declared: string[]
  /** The text of the browser's tab. */
  tab: string
  siteName?: string
  hostname: string
}

/** Each stretch of a title that begins at its start or ends at its end, and stops at a separator. */
function endsOf(title: string): { heads: string[]; tails: string[] } {
  const cuts = [...title.matchAll(separator)].filter(({ index }) => index > 0)
  return {
    heads: cuts.map(({ index }) => title.slice(0, index)).toReversed(),
    tails: cuts.map(({ index, 0: found }) => title.slice(index + found.length)),
  }
}

/** The article's own title, without the name of its site or section. */
export function articleTitle(page: Document, sources: TitleSources): string {
  const { tab, hostname } = sources
  const declared = [...sources.declared, tab].filter(Boolean)
  const isSite = siteNameTest(page, sources)
  const headings = all(
    page,
    'h1, h2, h3, [class*=tit i]:is(h4, div, p, span, td), [id*=title i], [itemprop~=headline]',
  ).filter((heading) => {
    const text = textOf(heading)
    return text && text.length < MAX_TITLE_LENGTH && !isSite(text) && !heading.querySelector(homeLinks)
  })
  const shown = new Map(headings.map((heading) => [comparable(textOf(heading)), heading]))

  /** A quotation mark that the page has not escaped ends the attribute. */
  const isCut = (text: string) =>
    [...declared, ...headings.map(textOf)].some(
      (whole) => whole.startsWith(text) && quote.test(whole.slice(text.length)),
    )
  const isOwner = (text: string) =>
    isOwnerName(text) &&
    !headings.some((heading) => textOf(heading).startsWith(text)) &&
    textOf(headlineAmong(headings, page)).length >= MIN_HEADLINE_LENGTH
  const isPlace = (text: string) =>
    isSite(text) ||
    ((isPlaceName(text) || placeholder.test(text) || isOwner(text)) && !shown.has(comparable(text)))
  const titles = declared.filter((text) => !text.split(separator).every(isPlace) && !isCut(text))
  const isMainHeading = (text: string) =>
    text.length >= MIN_HEADLINE_LENGTH && shown.get(comparable(text))?.localName === 'h1'
  // Many write another headline for those who share the page.
  const asHeading = titles.find((text) => [text, ...endsOf(text).heads].some(isMainHeading))
  // What is declared may be no more than an invitation: "Sign the petition".
  const [longest = ''] = tab.split(separator).toSorted((one, other) => other.length - one.length)
  const isInvitation = !asHeading && titles[0] && !tab.includes(titles[0]) && !tab.endsWith(longest)
  if (isInvitation && isMainHeading(longest)) return longest
  const { heads: beginnings, tails: endings } = endsOf(asHeading ?? '')
  const pieces = [...beginnings, ...endings.flatMap((ending) => endsOf(ending).heads)]
  const isLonger = titles[0] && pieces.includes(titles[0])
  const title = isLonger ? titles[0] : (asHeading ?? titles[0])
  if (!title) return textOf(headlineAmong(headings, page)) || declared[0] || hostname

  // "Notes from the sea: The lamp", as old blogs name their pages.
  const [, place = '', own = ''] = /^(.+?):\s+(.+)$/.exec(title) ?? []
  if (own && isSite(place) && shown.has(comparable(own))) return own

  const { heads, tails } = endsOf(title)
  // A site may show its own name as a heading.
  const longTails = tails.filter(
    (tail) => isSite(heads.at(-1) ?? '') || (tail.length >= title.length / 3 && !isOwnerName(tail)),
  )
  const middles = tails
    .flatMap((tail) => endsOf(tail).heads)
    .filter(({ length }) => length > title.length / 2)
  const asShown = [title, ...heads, ...longTails, ...middles].find((text) => shown.has(comparable(text)))
  const mainHeadings = headings
    .filter((heading) => heading.localName === 'h1' && !heading.closest(homeLinks))
    .map(textOf)
    .filter((text) => !isOwnerName(text))
  if (asShown) {
    // An artist or a series, with a page of its own, may come before the title: "Artist – Song – Site".
    const link = shown.get(comparable(asShown))?.querySelector('a[href]')?.getAttribute('href')
    const leadsAway =
      link && resolveHttpUrl(link, page.baseURI)?.replace(/[?#].*/, '') !== page.URL.replace(/[?#].*/, '')
    const inMiddle = [title, tab]
      .flatMap((text) => endsOf(text).tails)
      .filter((tail) => endsOf(tail).heads.length > 0)
    const main = mainHeadings.find((text) => inMiddle.some((tail) => `${tail} `.startsWith(`${text} `)))
    if (leadsAway && main) return main
    return squareText.test(asShown) ? withoutChain(asShown, isSite, isSite) : asShown
  }

  const beforeChain = title.replace(latinChain, '')
  if (mainHeadings.includes(beforeChain)) return beforeChain

  if (squareText.test(title)) {
    const held = mainHeadings.find(
      (text) => text.length >= Math.max(MIN_HEADLINE_LENGTH, title.length / 3) && title.includes(text),
    )
    if (held) return withoutChain(held, isSite, isSite)
    const isLink = (text: string) => isPlaceName(text) || isSite(text)
    // The tab hangs the chain on what the page declares.
    const isWhole = title !== tab && tab.startsWith(title)
    const bare = withoutChain(
      title,
      isLink,
      (text, mark) => (mark === '_' && !isWhole) || title === tab || isLink(text),
    )
    if (bare !== title) return bare
  }
  const [withoutLast, first, withoutFirst, last] = [heads[0], heads.at(-1), tails[0], tails.at(-1)]
  if (!withoutLast || !first || !withoutFirst || !last) return title
  if (isSite(last)) return heads.findLast((head) => head.length > title.length * 0.6) ?? withoutLast
  if (isSite(first) || isPlaceName(first)) return withoutFirst
  // Only the text of the browser's tab ends with the site's name as a rule.
  return title === tab && last.length <= withoutLast.length ? withoutLast : title
}

const isPlaceName = (text: string) =>
  placeName.test(text) && textWeight(text) <= MAX_PLACE_WEIGHT && !/[，：！？、“《]/.test(text)

const isOwnerName = (text: string) =>
  isPlaceName(text) || (institutionName.test(text) && textWeight(text) <= MAX_PLACE_WEIGHT)

function siteNameTest(page: Document, { declared, tab, siteName = '', hostname }: TitleSources) {
  const logos = all(page, `${homeLinks}, a[href$="//${hostname}/"], [class~=logo], #logo`)
  const { heads, tails } = endsOf(tab)
  const last = tails.at(-1) ?? ''
  // Declared as the title of every page, while the tab names the article before it.
  const isTabEnd =
    declared.includes(last) && textWeight(last) < textWeight(heads.at(-1) ?? '') && isPlaceName(last)
  const names = new Set(
    [
      siteName,
      hostname,
      hostname.replace(/^www\./, ''),
      ...hostname.split('.').slice(0, -1),
      ...logos.map((logo) => textOf(logo) || logo.querySelector('img')?.getAttribute('alt') || ''),
      isTabEnd ? last : '',
    ].map(comparable),
  )
  return (text: string) =>
    names.has(comparable(text).replace(/^(the|www)/, '')) || names.has(comparable(text))
}

/** Chinese sites hang the whole way to an article on its title: 标题_栏目_频道_网站. */
function withoutChain(
  title: string,
  isPlace: (link: string) => boolean,
  mayEnd: (link: string, mark: string) => boolean,
): string {
  let rest = title
  let chainMark = ''
  for (const { index, 0: found } of [...title.matchAll(separator)].toReversed()) {
    const [head, link, mark] = [title.slice(0, index), rest.slice(index + found.length), found.trim()]
    const limit = placeName.test(link) || mark === '_' ? MAX_PLACE_NAME_WEIGHT : MAX_PLACE_WEIGHT
    const isSpaced = mark === '_' && found !== mark
    const isShort = textWeight(link) <= limit && (isSpaced || link.length < head.length)
    const isLink = chainMark ? mark === chainMark || mark === '_' : mayEnd(link, mark)
    const isAllOfIt = head.split(separator).every(isPlace)
    if (isAllOfIt || !(isPlace(link) || (isShort && isLink))) break
    rest = head
    chainMark = mark
  }
  return rest
}

/** On a page that declares only its site: the heading over its text. */
function headlineAmong(headings: Element[], page: Document): Element | undefined {
  const paragraph = all(page, 'p').find((one) => textWeight(one.textContent) > MIN_PARAGRAPH_WEIGHT)
  const above = headings.filter((heading) => paragraph && follows(paragraph, heading))
  const named = (tag: string) => (heading: Element) => heading.localName === tag
  return (
    above.findLast(named('h1')) ??
    headings.find(named('h1')) ??
    above.findLast(named('h2')) ??
    above.findLast((heading) => !/\d[-:/年]\d/.test(textOf(heading))) ??
    headings[0]
  )
}
