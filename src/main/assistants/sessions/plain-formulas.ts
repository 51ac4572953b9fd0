import { inItsOwnTurn, lazy } from '#main/app/lazy.ts'

const DISPLAYED = String.raw`\$\$((?:[^$\\\x60]|\\[^])+)\$\$(?!\w)|\\\[((?:(?!\\\[)[^])+?)\\\]`
const PARENTHESES = String.raw`(?<!\w)\\\(((?:(?!\\\()[^\n])+?)\\\)`
const IN_LINE = String.raw`(?<![\\$\w])\$(?![\s{])((?:[^$\\\n\x60]|\\.)+)(?<!\s)\$(?:(?![\w{$]|\(\w+\))|(?<=\\circ\}?\$))`
/** Of the word before or after it: CO$_2$. */
const SCRIPT = String.raw`(?<!\\)\$([_^](?:\{[^$\n\x60]+\}|\\?[\w+*-]+))\$(?!\$)`
const MONEY = String.raw`\\\$(?=\d)`
const CODE = String.raw`^[ \t>]*(?<fence>\x60{3,}|~{3,})[^]*?(?:^[ \t>]*\k<fence>|(?![^]))|(?<ticks>\x60{1,9})[^\n]+?\k<ticks>`
const ADDRESS = String.raw`https?:\/\/[^\s)，。、]+`
const WRITTEN = new RegExp([DISPLAYED, PARENTHESES, SCRIPT, IN_LINE, MONEY, CODE, ADDRESS].join('|'), 'gm')

/** Who speaks of it shows how formulas are written. */
const LATEX = /\b(?:La|Ka)?TeX\b/
const COMMAND = /\\[a-z]{2}/i
const SIGN = /[=<>^_+\\]/
const WORD = /\p{L}{3}|\p{Lo}|\s\p{Ll}{2}/u
/** As it stands between two prices, variables or escaped brackets. */
const PROSE =
  /^\s*[,;:)\]}'"”’」』）]|\p{L}{3}\s+\p{L}|\p{L}{2}\s+\p{L}{2}|[.?!;]\s+\p{L}|[，。、；：\p{Sc}]/u

const typesetter = lazy(() => inItsOwnTurn(() => import('./typeset-formula.ts')))

/** Models write formulas though they are told that a message shows none: they become what one would type. */
export async function withPlainFormulas(text: string): Promise<string> {
  const isFound = text.matchAll(WRITTEN).some(([whole, ...groups]) => whole === '\\$' || formulaIn(groups))
  if (!isFound || LATEX.test(text)) return text
  const { typesetFormula } = await typesetter()
  return text.replace(WRITTEN, (whole, ...groups: (string | undefined)[]) => {
    if (whole === '\\$') return '$'
    const tex = formulaIn(groups)
    try {
      return (tex && typesetFormula(tex)) || whole
    } catch {
      return whole
    }
  })
}

/** Dollars are also money, and brackets are also escaped where no formula stands. */
function formulaIn([dollars, brackets, parentheses, script, inLine]: (string | undefined)[]) {
  const displayed = dollars ?? brackets
  const tex = displayed ?? parentheses ?? script ?? inLine ?? ''
  const isProse = !COMMAND.test(tex) && PROSE.test(tex.replace(/\\./g, ''))
  if (isProse || /\n\s*\n/.test(tex)) return undefined
  return SIGN.test(tex) || !(displayed || WORD.test(tex)) ? tex : undefined
}
