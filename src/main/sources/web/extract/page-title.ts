import { comparable, textOf } from './dom.ts'
import { allOriginal } from './page-index.ts'

const separator =
  /\s+[|\-–—·•»«/\\>~:]\s+|\s*(?:[|｜]|::\s|——|--)\s*|(?<=[^\0-\x7f])\s?[_-]|[_-](?=[^\0-\x7f][^\s]{1,14}$)/g

export interface TitleSources {
  /** What the page says of itself, the most trusted first. */
  declared: string[]
  siteName?: string
  hostname: string
}

/** Each stretch of a title that begins at its start or ends at its end, and stops at a separator. */
function endsOf(title: string): { heads: string[]; tails: string[] } {
  const cuts = [...title.matchAll(separator)]
  return {
    heads: cuts.map(({ index }) => title.slice(0, index)).toReversed(),
    tails: cuts.map(({ index, 0: found }) => title.slice(index + found.length)),
  }
}

/** The article's own title, without the name of its site or section. */
export function articleTitle(page: Document, { declared, siteName = '', hostname }: TitleSources): string {
  const host = comparable(hostname.replace(/^www\./, ''))
  const siteNames = new Set([comparable(siteName), host, ...hostname.split('.').slice(0, -1).map(comparable)])
  const isSite = (text: string) =>
    siteNames.has(comparable(text).replace(/^(the|www)/, '')) || siteNames.has(comparable(text))

  const headings = allOriginal(page, 'h1, h2, [class*=title i]:is(h3, div, span, td), [itemprop~=headline]')
    .filter((heading) => !heading.querySelector('a[href="/"], a[rel~=home]'))
    .map(textOf)
    .filter((text) => text.length < 300 && !isSite(text))
  const shown = new Set(headings.map(comparable))

  const title = declared.find((text) => text && !isSite(text))
  if (!title) return textOf(page.querySelector('h1')) || declared.find(Boolean) || headings[0] || hostname

  const { heads, tails } = endsOf(title)
  const longTails = tails.filter((tail) => tail.length >= title.length / 3 || isSite(heads.at(-1) ?? ''))
  const asShown = [title, ...heads, ...longTails].find((text) => shown.has(comparable(text)))
  if (asShown) return asShown

  const [withoutLast, first, withoutFirst, last] = [heads[0], heads.at(-1), tails[0], tails.at(-1)]
  if (!withoutLast || !first || !withoutFirst || !last) return title
  if (isSite(last)) return heads.findLast((head) => head.length > title.length * 0.6) ?? withoutLast
  if (isSite(first)) return withoutFirst
  // Only the text of the browser's tab ends with the site's name as a rule.
  return title === textOf(page.querySelector('title')) && last.length <= withoutLast.length
    ? withoutLast
    : title
}
