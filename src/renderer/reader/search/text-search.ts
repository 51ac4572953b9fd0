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
const UNITS_PER_CALL = 8192

/** A search over one text, which is folded when it is first needed. */
export function createReaderSearch(text: string, pattern?: (query: string) => RegExp) {
  let folded: FoldedText | undefined
  return (query: string): ReaderSearchResult => {
    const foldedQuery = normalizeSearchText(query).text
    if (!text || !foldedQuery) return { limited: false, matches: [] }
    if (pattern && query.length <= MAX_PATTERN_QUERY) return patternMatches(text, pattern(query))
    folded ??= normalizeSearchText(text)
    return searchMatches(folded, foldedQuery)
  }
}

/** Collapses white space, letter case and kinds of quotes. Books run to millions of units, hence the typed arrays. */
function normalizeSearchText(source: string): FoldedText {
  // "İ" is the one letter whose lower case takes two units.
  const capacity = source.length + source.split('İ').length
  const units = new Uint16Array(capacity)
  const map = new Uint32Array(capacity)
  const foldedUnits = new Map<number, string>()
  let length = 0
  let spaceDue = false

  for (let index = 0; index < source.length; index++) {
    const code = source.charCodeAt(index)
    let folded = foldedUnits.get(code)
    if (folded === undefined) foldedUnits.set(code, (folded = foldUnit(source.charAt(index))))
    if (!folded) {
      // Books that were stored long ago still hold soft hyphens.
      if (code !== SOFT_HYPHEN) spaceDue = length > 0
      continue
    }
    if (spaceDue) {
      units[length] = SPACE
      map[length++] = index
      spaceDue = false
    }
    for (let part = 0; part < folded.length; part++) {
      units[length] = folded.charCodeAt(part)
      map[length++] = index
    }
  }

  let text = ''
  for (let start = 0; start < length; start += UNITS_PER_CALL) {
    text += String.fromCharCode(...units.subarray(start, Math.min(length, start + UNITS_PER_CALL)))
  }
  return { text, map: map.subarray(0, length) }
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
