import { isText, SHOW_TEXT } from '#core/page/nodes.ts'
import { all, childrenOf, removeAll, rename, textOf } from './dom.ts'

const bullet = /^\s*[•●○◦▪■‣∙⁃·]\s*/

/** Takes away the bullets and numbers that a page writes itself: a list has its own. */
export function removeListMarks(page: Document): void {
  for (const list of all(page, 'dl')) {
    const terms = all(list, 'dt')
    if (terms.length === 0 || !terms.every((term) => textOf(term).replace(bullet, '') === '' && textOf(term)))
      continue
    removeAll(list, 'dt')
    for (const item of all(list, 'dd')) rename(item, 'li')
    rename(list, 'ul')
  }
  for (const list of all(page, 'ul, ol')) {
    const first = Number(list.getAttribute('start') ?? 1)
    const items = childrenOf(list).filter(({ localName }) => localName === 'li')
    for (const [at, item] of items.entries()) {
      const texts = page.createTreeWalker(item, SHOW_TEXT)
      let text = texts.nextNode()
      while (text && !textOf(text)) text = texts.nextNode()
      // A reference begins with links to where it is named.
      if (!text || !isText(text) || text.parentElement?.closest('a')) continue
      const isNumber =
        list.localName === 'ol' && /^\(?(\d+)[.)]?$/.exec(textOf(text))?.[1] === String(first + at)
      if (isNumber && textOf(item) !== textOf(text)) text.data = ''
      else text.data = text.data.replace(bullet, '')
    }
  }
}
