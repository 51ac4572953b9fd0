import { isElement } from '#core/page/nodes.ts'
import { all, classOf, isBlock, outermostWrapper, removeAll, textOf } from './dom.ts'

const lineNumbers = `.linenos, .lineno, .ln, .lnt, .gutter, .line-number:not(code, pre), .line-numbers-rows,
  .line-numbers-wrapper, .pre-numbering, .hljs-ln-numbers, .blob-num, .crayon-nums, .code-snippet__line-index,
  .react-syntax-highlighter-line-number, .rouge-gutter, .linenodiv`
const codeTables = `table:is(.highlight, .highlighttable, .lntable, .rouge-table, .crayon-table),
  :is(.highlight, .syntaxhighlighter, .codehilite) > table`
const lineClass = /(^|\s)(line|code-line|token-line|code-snippet_outer)(\s|$)/
const languageClass = /(?:^|\s)(?:language-|lang-|highlight-(?:source-)?|brush:\s*)([\w+#-]+)/
/** What stands on the frame around code: its language and a button's label. */
const frameLabel = /^[\w+#-]{0,12}\s*(copy( code| to clipboard)?|copied!?|复制(代码)?|コピー)?$/i

/** Makes each block of code plain text in `<pre><code>`, without line numbers, buttons and frames. */
export function normalizeCodeBlocks(page: Document): void {
  for (const table of all(page, codeTables)) {
    if (
      table.closest('pre') ||
      table.querySelector('th') ||
      !table.querySelector('pre, code, .blob-code, .line')
    )
      continue
    removeAll(table, lineNumbers)
    const [first, ...others] = all(table, 'td')
    if (others.length > 0 && /^[\d\s]*$/.test(textOf(first))) first?.remove()
    const block = page.createElement('pre')
    table.replaceWith(block)
    block.append(...all(table, 'td'))
  }
  for (const block of all(page, 'pre:not(pre pre)')) {
    removeAll(block, `${lineNumbers}, button, script, style`)
    const code = page.createElement('code')
    code.textContent = linesOf(block)
      .replaceAll('\u00a0', ' ')
      .replace(/^\s*\n/, '')
      .trimEnd()
    const language = languageOf(block)
    if (language) code.className = `language-${language}`
    const plain = page.createElement('pre')
    if (block.id) plain.id = block.id
    plain.append(code)
    outermostWrapper(block, (text) => frameLabel.test(text)).replaceWith(plain)
  }
}

/** Highlighters end a line with a break, a character, or an element for each line. */
function linesOf(block: Element): string {
  let text = ''
  let isAfterLineElement = false
  function read(parent: Element) {
    for (let node = parent.firstChild; node; node = node.nextSibling) {
      if (!isElement(node)) {
        const piece = node.nodeName === '#text' ? (node.nodeValue ?? '') : ''
        text += isAfterLineElement ? piece.replace(/^[ \t]*\n/, '') : piece
        isAfterLineElement &&= !piece
      } else if (node.localName === 'br') {
        if (!isAfterLineElement) text += '\n'
        isAfterLineElement = false
      } else {
        const isLine =
          isBlock(node) || lineClass.test(classOf(node)) || (node.localName === 'code' && parent === block)
        const start = text.length
        isAfterLineElement &&= !isLine
        read(node)
        if (!isLine || (text.length > start && text.endsWith('\n'))) continue
        text += '\n'
        isAfterLineElement = true
      }
    }
  }
  read(block)
  return text
}

function languageOf(block: Element): string | undefined {
  const { firstElementChild, parentElement } = block
  return [firstElementChild, block, parentElement, parentElement?.parentElement]
    .map(
      (element) =>
        element && (element.getAttribute('data-lang') ?? languageClass.exec(classOf(element))?.[1]),
    )
    .find((language): language is string => /^[\w+#-]+$/.test(language ?? ''))
}
