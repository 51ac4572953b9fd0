import type { parseDocument } from 'htmlparser2'
import { formulaPart } from '#core/page/formula-text.ts'
import { inItsOwnTurn, lazy } from '#main/app/lazy.ts'
import { oneLine } from '#shared/one-line.ts'

type MarkupNode = ReturnType<typeof parseDocument>['children'][number]

const CODE = '```[^]*?(?:```|$)|`[^`\\n]+`'
const DISPLAYED = String.raw`\$\$([^$]+)\$\$|\\\[([^]+?)\\\]`
const IN_LINE = String.raw`\\\(([^\n]+?)\\\)|(?<![\\$\w])\$(?=\S)([^$\n]+)(?<=\S)\$(?![\w$])`
const WRITTEN = new RegExp([CODE, DISPLAYED, IN_LINE].join('|'), 'g')
const SIGN = /[=<>^_+\\]/
const WORD = /\p{L}{3}/u
const RELATION = /^[=<>≤≥≈≡≠∼∝∈→⇒↔⇔]$/

const typesetter = lazy(() =>
  inItsOwnTurn(async () => {
    const [{ default: temml }, { parseDocument }] = await Promise.all([
      import('temml'),
      import('htmlparser2'),
    ])
    return (tex: string) =>
      oneLine(
        parseDocument(temml.renderToString(tex, { throwOnError: true }))
          .children.map(written)
          .join(''),
      )
  }),
)

/** Models write formulas though they are told that a message shows none: they become what one would type. */
export async function withPlainFormulas(text: string): Promise<string> {
  if (!text.matchAll(WRITTEN).some(([, ...groups]) => formulaIn(groups))) return text
  const typeset = await typesetter()
  return text.replace(WRITTEN, (whole, ...groups: (string | undefined)[]) => {
    const tex = formulaIn(groups)
    try {
      return (tex && typeset(tex.replace(/(?<!\\)%/g, String.raw`\%`))) || whole
    } catch {
      return whole
    }
  })
}

/** Dollars are also money, and brackets are also escaped where no formula stands. */
function formulaIn([dollars, brackets, parentheses, inLine]: (string | undefined)[]): string | undefined {
  const displayed = dollars ?? brackets
  const tex = displayed ?? parentheses ?? inLine ?? ''
  return SIGN.test(tex) || !(displayed || WORD.test(tex)) ? tex : undefined
}

function written(node: MarkupNode): string {
  if (node.type === 'text') return node.data
  if (!('attribs' in node)) return ''
  const { name, attribs, children } = node
  if (name === 'mspace') return ' '
  const text = children.map((child) => (child.type === 'text' ? child.data : '')).join('')
  if (name === 'mo' && RELATION.test(text)) return ` ${text} `
  const parts = children.filter(({ type }) => type !== 'text').map(written)
  return formulaPart(name, parts, text, (attribute) => attribs[attribute])
}
