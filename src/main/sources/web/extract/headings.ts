import { all, childrenOf, classOf, HEADINGS, isBlock, rename, textOf } from './dom.ts'
import { standfirstName } from './furniture-names.ts'

const MAX_LENGTH = 200
/** What is longer may be a standfirst, set in large letters. */
const MAX_STYLED_LENGTH = 60
/** How the laws of the European Union name the paragraphs over their parts. */
const lawHeading = /(?:^|\s)(?:oj-)?(?:ti-(section|grseq|art)|(sti-art))\b/

const titleOfLaw = '.doc-ti, .oj-doc-ti'
const MAX_TITLE_LENGTH = 290

/** French laws only style the names of their articles; European ones write their title over several lines. */
export function normalizeLaws(page: Document): void {
  for (const name of all(page, 'article p.name-article')) rename(name, 'h4')
  const [line] = all(page, `p:is(${titleOfLaw})`)
  if (!line) return
  const title = rename(line, 'h1')
  for (let next = title.nextElementSibling; next?.matches(titleOfLaw); next = title.nextElementSibling) {
    if (textOf(title).length + textOf(next).length > MAX_TITLE_LENGTH) break
    title.append(' ', ...next.childNodes)
    next.remove()
  }
}

/** An article may itself be a list, of sections that open on a click. */
export function unwrapSections(article: Element): void {
  const items = childrenOf(article)
  if (article.localName !== 'ul' || !items.every((item) => item.querySelector(`article, ${HEADINGS}`))) return
  for (const item of items) rename(item, 'div')
}

/** Makes headings of the lines that are some only for those who hear or see the page. */
export function restoreHeadings(article: Element): void {
  let last: Element | undefined
  for (const line of all(article, '[role=heading], p[class], div[class]')) {
    const level = levelOf(line)
    if (!level || line.closest(`${HEADINGS}, table, figure, li, a, blockquote`)) continue
    if (!textOf(line) || textOf(line).length > MAX_LENGTH || all(line, '*').some(isBlock)) continue
    last = rename(line, `h${level}`)
  }
  // A heading with nothing under it is left out.
  if (last && textOf(article).endsWith(textOf(last))) rename(last, 'p')
}

const rankOf = ({ localName }: Element) => Number(/^h([1-6])$/.exec(localName)?.[1] ?? Infinity)

/** Not a sentence, a figure or the small line under a heading, which are only set so. */
const isHeadline = (line: Element, level: number) =>
  textOf(line).length <= MAX_STYLED_LENGTH &&
  /\p{L}[^.!…,;。！，；]*$/u.test(textOf(line)) &&
  !standfirstName.test(classOf(line)) &&
  !(line.previousElementSibling && rankOf(line.previousElementSibling) < level)

function levelOf(line: Element): number | undefined {
  if (line.getAttribute('role') === 'heading')
    return Math.min(Math.max(Number(line.getAttribute('aria-level')) || 2, 2), 6)
  const styled = Number(/(?:^|\s)h([1-6])(?:\s|$)/.exec(classOf(line))?.[1])
  if (styled && isHeadline(line, styled)) return Math.max(styled, 2)
  const [found, part] = lawHeading.exec(classOf(line)) ?? []
  if (!found) return undefined
  return part === 'art' ? 3 : part ? 2 : 4
}
