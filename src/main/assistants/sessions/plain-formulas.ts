import type { parseDocument } from 'htmlparser2'
import { formulaPart } from '#core/page/formula-text.ts'
import { inItsOwnTurn, lazy } from '#main/app/lazy.ts'
import { oneLine } from '#shared/one-line.ts'

type MarkupNode = ReturnType<typeof parseDocument>['children'][number]

const CODE = '```[^]*?(?:```|$)|`[^`\\n]+`'
const DISPLAYED = String.raw`\$\$([^$]+)\$\$`
/** Brackets are also escaped where no formula stands. */
const BRACKETED = String.raw`\\\[((?:(?!\\\])[^])*[=<>^_+\\](?:(?!\\\])[^])*)\\\]|\\\(([^\n]+?)\\\)`
/** Other dollars are money. */
const IN_LINE = String.raw`(?<![\\$\w])\$(?=\S)([^$\n]+)(?<=\S)\$(?![\w$])`
const FORMULA = new RegExp([CODE, DISPLAYED, BRACKETED, IN_LINE].join('|'), 'g')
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
  if (!text.matchAll(FORMULA).some(([, ...formulas]) => formulas.some(Boolean))) return text
  const typeset = await typesetter()
  return text.replace(FORMULA, (whole, ...groups: (string | undefined)[]) => {
    const tex = groups.slice(0, 4).find(Boolean)
    try {
      return (tex && typeset(tex.replace(/(?<!\\)%/g, String.raw`\%`))) || whole
    } catch {
      return whole
    }
  })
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
