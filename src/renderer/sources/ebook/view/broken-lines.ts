import { EBOOK_TEXT_BLOCKS } from '#core/ebook/book-text.ts'
import { isElement } from '#core/page/nodes.ts'
import { boxBefore, isBreak } from '#renderer/common/costly-lines.ts'

const LINES_TOGETHER = 40
const MANY_LINES = 4 * LINES_TOGETHER

const TEXT_BLOCKS = [...EBOOK_TEXT_BLOCKS].join()

function nextWritten(node: Node): Node | null {
  let next = node.nextSibling
  while (next && !isElement(next) && !/\S/.test(next.nodeValue ?? '')) next = next.nextSibling
  return next
}

/**
 * Some tools write a whole book as lines that end in `br`. Laid out in one box, twice as many take four times as long
 * and hold the window up for minutes, so they are shared out to boxes that change neither look nor text.
 */
export function partBrokenLines(page: Document): void {
  const holders = new Set(Array.from(page.querySelectorAll('br'), (element) => element.parentElement))
  for (const holder of holders) {
    if (!holder || [...holder.children].filter(isBreak).length < MANY_LINES) continue
    // Inside a paragraph, a block would part it in two.
    const name = holder.closest(TEXT_BLOCKS) ? 'span' : 'div'
    let box: Element | null = null
    let lines = 0
    for (let node = holder.firstChild, next; node; node = next) {
      next = node.nextSibling
      box ??= boxBefore(node, name)
      // An empty line stays with the text before it.
      const isFull = isBreak(node) && ++lines >= LINES_TOGETHER
      const endsBox = isFull && (lines >= MANY_LINES || !isBreak(nextWritten(node)))
      box.append(node)
      if (!endsBox) continue
      box = null
      lines = 0
    }
  }
}
