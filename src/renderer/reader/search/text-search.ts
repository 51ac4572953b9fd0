export interface ReaderSearchMatch {
  id: string
  start: number
  end: number
}

export interface ReaderSearchResult {
  /** More matches exist than are listed. */
  limited: boolean
  matches: ReaderSearchMatch[]
}

interface FoldedText {
  text: string
  /** For each unit of `text`, the index of the source unit it came from. */
  map: ArrayLike<number>
}

/** A keyboard has only the first of each. */
export const QUOTE_FAMILIES = [`'‘’ʼ`, '"“”„']

const MATCH_LIMIT = 500
/** The expression for a longer query would be too large to compile. */
const MAX_PATTERN_QUERY = 500
const UNSEEN = /[\s\u00ad]/
const SPACE = 32
const SOFT_HYPHEN = 0xad
const UNITS_PER_STEP = 4096

export interface ReaderSearcher {
  (query: string): ReaderSearchResult
  /** Folds the text for so long, and tells whether a query can now be answered at once. */
  prepare(ms: number): boolean
}

/** A search over one text, which is folded when it is first needed unless that was done ahead. */
export function createReaderSearch(text: string, pattern?: (query: string) => RegExp): ReaderSearcher {
  const folding = foldSearchText(text)
  let folded: FoldedText | null = null
  const fold = (ms: number) => (folded ??= advance(folding, ms))

  function find(query: string): ReaderSearchResult {
    const foldedQuery = advance(foldSearchText(query), Infinity)?.text
    if (!text || !foldedQuery) return { limited: false, matches: [] }
    if (pattern && query.length <= MAX_PATTERN_QUERY) return patternMatches(text, pattern(query))
    const whole = fold(Infinity)
    return whole ? searchMatches(whole, foldedQuery) : { limited: false, matches: [] }
  }
  return Object.assign(find, { prepare: (ms: number) => !text || !!pattern || fold(ms) !== null })
}

/** Takes steps for so long; null unless they came to their end. */
function advance<Result>(steps: Iterator<void, Result>, ms: number): Result | null {
  for (const until = performance.now() + ms; performance.now() <= until;) {
    const step = steps.next()
    if (step.done) return step.value
  }
  return null
}

/** Collapses white space, letter case and kinds of quotes. Books run to millions of units, hence the typed arrays. */
function* foldSearchText(source: string): Generator<void, FoldedText> {
  // "İ" is the one letter whose lower case takes two units.
  const map = new Uint32Array(source.length + source.split('İ').length)
  const units = new Uint16Array(2 * Math.min(source.length, UNITS_PER_STEP) + 1)
  const foldedUnits = new Map<number, string>()
  let text = ''
  let spaceDue = false

  for (let start = 0; start < source.length; start += UNITS_PER_STEP) {
    const before = text.length
    const end = Math.min(source.length, start + UNITS_PER_STEP)
    let length = 0
    for (let index = start; index < end; index++) {
      const code = source.charCodeAt(index)
      let folded = foldedUnits.get(code)
      if (folded === undefined) foldedUnits.set(code, (folded = foldUnit(source.charAt(index))))
      if (!folded) {
        // Books that were stored long ago still hold soft hyphens.
        if (code !== SOFT_HYPHEN) spaceDue = before + length > 0
        continue
      }
      if (spaceDue) {
        units[length] = SPACE
        map[before + length++] = index
        spaceDue = false
      }
      for (let part = 0; part < folded.length; part++) {
        units[length] = folded.charCodeAt(part)
        map[before + length++] = index
      }
    }
    text += String.fromCharCode(...units.subarray(0, length))
    yield
  }
  return { text, map: map.subarray(0, text.length) }
}

/** The occurrences of a folded, non-empty query, with offsets in the source text. */
function searchMatches({ text, map }: FoldedText, query: string): ReaderSearchResult {
  const matches: ReaderSearchMatch[] = []
  let position = text.indexOf(query)
  while (position >= 0 && matches.length < MATCH_LIMIT) {
    const start = map[position] ?? 0
    const end = (map[position + query.length - 1] ?? start) + 1
    matches.push(matchAt(start, end, matches.length))
    position = text.indexOf(query, position + query.length)
  }
  return { limited: position >= 0, matches }
}

function patternMatches(text: string, pattern: RegExp): ReaderSearchResult {
  const found = text
    .matchAll(pattern)
    .take(MATCH_LIMIT + 1)
    .toArray()
  const matches = found
    .slice(0, MATCH_LIMIT)
    .map(({ 0: quote, index }, place) => matchAt(index, index + quote.length, place))
  return { limited: found.length > MATCH_LIMIT, matches }
}

function matchAt(start: number, end: number, place: number): ReaderSearchMatch {
  return { id: `search-${start}-${end}-${place}`, start, end }
}

function foldUnit(unit: string): string {
  if (UNSEEN.test(unit)) return ''
  return QUOTE_FAMILIES.find((quotes) => quotes.includes(unit))?.charAt(0) ?? unit.toLowerCase()
}
