import { bilingualTranslationSelector as TRANSLATION } from '#core/page/text-offsets.ts'

/** A sheet or a rule, known by its members: it belongs to the frame, and is no instance of this window's classes. */
type RuleHolder = (CSSStyleSheet | CSSRule) & {
  selectorText?: string
  cssRules?: CSSRuleList
  styleSheet?: CSSStyleSheet | null
}

const MAX_NEIGHBOURS = 4
const SELECTOR_TOKEN = /\\.|"(?:\\.|[^"\\])*"|[()[\],+]/g

/** Makes a book's styles hold with translations between its blocks. Nothing shows of it until there are some. */
export function adaptStylesToTranslation(page: Document, blocks: readonly Element[]): void {
  const styles = blocks.map((block) => {
    const { breakAfter, textAlign } = getComputedStyle(block)
    return { block, endsPage: breakAfter === 'column', alignment: /center|right|end/.exec(textAlign)?.[0] }
  })
  for (const { block, endsPage, alignment } of styles) {
    if (endsPage) block.setAttribute('data-reader-ends-page', '')
    if (alignment) block.setAttribute('data-reader-aligned', alignment)
  }
  for (const sheet of page.styleSheets) adaptRules(sheet)
}

function adaptRules(holder: RuleHolder): void {
  if (holder.selectorText) {
    const adapted = selectorAcrossTranslations(holder.selectorText)
    if (adapted !== holder.selectorText) holder.selectorText = adapted
  }
  for (const rule of rulesIn(holder)) adaptRules(rule)
}

function rulesIn(holder: RuleHolder): Iterable<CSSRule> {
  try {
    return (holder.styleSheet ?? holder).cssRules ?? []
  } catch {
    // A sheet that did not load refuses to be read.
    return []
  }
}

/** `p + p` also finds the paragraph after a translated one, and weighs as much as before. */
function selectorAcrossTranslations(list: string): string {
  if (!list.includes('+') || list.includes('translation')) return list
  const adapted = splitOutsideBrackets(list, ',').map((selector) => {
    const neighbours = splitOutsideBrackets(selector, '+')
    // Each doubles the selector's length. A nested rule may begin with the sign.
    if (neighbours.length > MAX_NEIGHBOURS || neighbours.includes('')) return selector
    return neighbours.reduce(
      (before, next) =>
        `:is(${before}:where(:not(${TRANSLATION})), ${before} + :where(${TRANSLATION})) + ${next}`,
    )
  })
  return adapted.join(', ')
}

function splitOutsideBrackets(selector: string, sign: ',' | '+'): string[] {
  const parts: string[] = []
  let [depth, start] = [0, 0]
  for (const { 0: token, index } of selector.matchAll(SELECTOR_TOKEN)) {
    if (token === '(' || token === '[') depth++
    if (token === ')' || token === ']') depth--
    if (token !== sign || depth > 0) continue
    parts.push(selector.slice(start, index))
    start = index + 1
  }
  return [...parts, selector.slice(start)].map((part) => part.trim())
}
