/** Chinese and Japanese, whose lines may end after any character. Korean is as wide, but has words. */
const UNSPACED = String.raw`\u2e80-\ua4cf\uf900-\ufaff\ufe30-\ufe4f\uff01-\uff60\uffe0-\uffe6`
const OPENING = '“‘「『《〈（【〔［(\'"'
const CLOSING = '”’」』》〉）】〕］)，。、；：！？…—,.;:!?·\'"'
const unspaced = new RegExp(`[${UNSPACED}]`)
const everyWide = new RegExp(String.raw`[${UNSPACED}\uac00-\ud7a3]`, 'g')
/** What a line break moves as a whole: a word, or a character with the marks that can't be parted from it. */
const firstUnit = new RegExp(`^[${OPENING}]*(?:[${UNSPACED}]|[^\\s${UNSPACED}]+)?[${CLOSING}]*`)

const SENTENCE_END = /[。！？!?.…：:；;][”’」』）)"']*$|[”」』"]$/
/** Anywhere in a line; not the point in an address, a number or a program. */
const SENTENCE = /[。！？]|\p{L}[.!?](?![\w/.=-])/u
const SPEECH = /^[“「『"—–-]/
const QUOTATION = /^>[> ]*/
const LIST_ITEM =
  /^(?:[-*+•·●○▪■◆–—]\s|\(?\d{1,2}[.)、．](?!\d)|[（(]?[一二三四五六七八九十]{1,3}[)）、]|\(?[a-zA-Z][.)]\s)/
const CHAPTER =
  /^(?:第[\d一二三四五六七八九十百千零〇两兩]+[章回节節卷部篇集折幕]|(?:chapter|part|book) [\divxlc]+\b)/i
/** Columns, code and rules. */
const FIXED = /\S(?: {3,}|\t+|\u3000{3,})\S|\|.*\||(?:[)\]}];|\{|^\})$|^[-=_*~#+·—\s]{3,}$/i
const PAGE_NUMBER = /^[-—–·~\s]*(?:(?:page|第)\s*)?\d{1,4}(?:\s*[页頁])?[-—–·~\s]*$/i

/** In columns, as all that follow. */
const NARROWEST = 40
const WIDEST = 400
/** By so much a width may differ from line to line. */
const SLACK = 2
/** So many lines must go on in the next one, and so large a share of all. */
const EVIDENCE = { lines: 3, share: 0.1 }
/** The share of lines that makes an indent or its absence the file's habit. */
const HABIT = 0.1
/** Lines broken by hand end somewhere about the width. */
const ABOUT = { least: 0.85, most: 1.05 }

interface Line {
  text: string
  /** The number of a page that ended before this line, amid a sentence. */
  pageNumber?: string
  indent: number
  width: number
  /** Without the marks that may hang over the edge. */
  body: number
  /** How wide it would be with the first word of the next line; 0 before an empty one. */
  needed: number
}

/** A Chinese character takes two columns, but some programs break lines after so many characters of any kind. */
const measures = [
  (text: string) => text.length + (text.match(everyWide)?.length ?? 0),
  (text: string) => 2 * text.length,
]

/**
 * The paragraphs of a plain text. Each of its lines is one, unless they were broken at a certain width: then those
 * are joined between which the next word would not have fitted. Verse, lists, tables and dialogue keep their lines.
 */
export function paragraphsIn(text: string): string[] {
  const written = withoutDoubleSpacing(text.split(/\r\n?|[\n\u2028\u2029]/).map((line) => line.trimEnd()))
  const unbroken = () => written.flatMap((line) => line.trimStart() || [])
  if (!hasSentences(written)) return unbroken()
  const { running, pageNumbers } = withoutPageBreaks(written)
  const found = measures.map((measure) => {
    const lines = running.map((line, index) => ({
      ...readLine(line, wordsOf(running[index + 1]), measure),
      pageNumber: pageNumbers.get(index),
    }))
    return { lines, ...findWidth(lines) }
  })
  const { lines, width } = found.reduce((one, other) => (other.evidence > one.evidence ? other : one))
  return width === 0 ? unbroken() : joinLines(lines, width, text)
}

/** Tables, subtitles, verse and code may have lines of one length, too. */
function hasSentences(lines: string[]): boolean {
  const filled = lines.filter(Boolean)
  return filled.filter((line) => SENTENCE.test(line)).length > filled.length * HABIT
}

/** Where an empty line follows every other one, it says nothing. */
function withoutDoubleSpacing(lines: string[]): string[] {
  const filled = lines.filter(Boolean).length
  const neighbours = lines.filter((line, index) => line && lines[index + 1]).length
  return neighbours > filled * HABIT
    ? lines
    : lines.filter((line, index) => line || !lines[index - 1] || !lines[index + 1])
}

/** A sentence runs on over the number between two pages, which is kept for the line that follows it. */
function withoutPageBreaks(lines: string[]) {
  const running: string[] = []
  const pageNumbers = new Map<number, string>()
  for (let index = 0; index < lines.length; index++) {
    const line = lines[index] ?? ''
    if (isPageNumber(line.trimStart())) {
      let next = index + 1
      while (next < lines.length && !lines[next]) next++
      const last = running.findLastIndex(Boolean)
      if (goesOn(running[last]?.trimStart() ?? '', wordsOf(lines[next]))) {
        running.length = last + 1
        pageNumbers.set(running.length, line.trim())
        index = next - 1
        continue
      }
    }
    running.push(line)
  }
  return { running, pageNumbers }
}

function readLine(line: string, next: string, measure: (text: string) => number): Line {
  const text = line.trimStart()
  const width = measure(line)
  return {
    text,
    width,
    indent: measure(line.slice(0, line.length - text.length)),
    body: width - measure(marksAtEnd(line)),
    needed: text && next ? width + jointOf(text, next).length + measure(firstUnit.exec(next)?.[0] ?? '') : 0,
  }
}

function marksAtEnd(line: string): string {
  let start = line.length
  while (start > 0 && CLOSING.includes(line.charAt(start - 1))) start--
  return line.slice(start)
}

/** Of a line after another one, without the marks before a quoted letter. */
const wordsOf = (line = '') => line.trimStart().replace(QUOTATION, '')

const jointOf = (text: string, next: string) => (unspaced.test(text.slice(-1) + next.slice(0, 1)) ? '' : ' ')

const isPageNumber = (text: string) => text.length < 40 && PAGE_NUMBER.test(text)
const isFixed = (text: string) => FIXED.test(text) || isPageNumber(text)

/** Whether the next line surely belongs to the same sentence. */
function goesOn(text: string, next: string): boolean {
  if (!text || !next || isFixed(text) || isFixed(next)) return false
  return jointOf(text, next) ? /^["'“‘(]?\p{Ll}/u.test(next) : !SENTENCE_END.test(text)
}

/** The width at which most lines go on because the next word would not have fitted; 0 where that is no habit. */
function findWidth(lines: Line[]): { width: number; evidence: number } {
  const changes = new Map<number, number>()
  const add = (width: number, count: number) => changes.set(width, (changes.get(width) ?? 0) + count)
  for (const [index, { text, body, needed }] of lines.entries()) {
    if (!text) continue
    // A line counts for each width that explains its end, and against each that it exceeds.
    add(0, -1)
    add(body, 1)
    if (needed <= body || !goesOn(text, wordsOf(lines[index + 1]?.text))) continue
    add(body, 1)
    add(needed + SLACK, -1)
  }
  const filled = lines.filter(({ text }) => text).length
  let best = { width: 0, evidence: Math.max(EVIDENCE.lines, filled * EVIDENCE.share) - 1 }
  let evidence = 0
  for (let width = 0; width < WIDEST; width++) {
    evidence += changes.get(width) ?? 0
    if (width >= NARROWEST && evidence > best.evidence) best = { width, evidence }
  }
  return best.width === 0 ? { width: 0, evidence: 0 } : best
}

function joinLines(lines: Line[], width: number, whole: string): string[] {
  const filled = lines.filter(({ text }) => text)
  const indents = Map.groupBy(filled, ({ indent }) => indent)
  const habits = [...indents]
    .filter(([, { length }]) => length > filled.length * HABIT)
    .map(([indent]) => indent)
  const margin = Math.min(...habits)
  const marksParagraphs = habits.length > 1 || lines.length > filled.length * (1 + HABIT)

  function belongsTogether(line: Line, next: Line, isItem: boolean): boolean {
    const { text, body, needed } = line
    const isFull = body <= width && needed > width
    const isAbout = line.width > width * ABOUT.least && body < width * ABOUT.most
    const isSetIn = next.indent === line.indent && next.indent > margin
    if (!isFull && (isSetIn || !isAbout || !goesOn(text, wordsOf(next.text)))) return false
    if ([text, next.text].some(isFixed)) return false
    if (LIST_ITEM.test(next.text) || CHAPTER.test(next.text) || CHAPTER.test(text)) return false
    if (QUOTATION.exec(text)?.[0] !== QUOTATION.exec(next.text)?.[0]) return false
    if (next.indent > line.indent) return isItem
    const isUnmarked = !marksParagraphs && SPEECH.test(next.text)
    return !((isSetIn || isUnmarked) && SENTENCE_END.test(text))
  }

  let words: string | undefined
  const isWritten = (word: string) => (words ??= differentWords(whole)).includes(word)
  const paragraphs: string[][] = []
  const passedNumbers: string[] = []
  let previous: Line | undefined
  let isItem = false
  for (const line of lines) {
    const paragraph = paragraphs.at(-1)
    if (paragraph && previous?.needed && belongsTogether(previous, line, isItem)) {
      const next = wordsOf(line.text)
      paragraph.push(openEnd(paragraph.pop() ?? '', next, isWritten), next)
      passedNumbers.push(...(line.pageNumber ? [line.pageNumber] : []))
    } else if (line.text) {
      const numbers = [...passedNumbers.splice(0), ...(line.pageNumber ? [line.pageNumber] : [])]
      paragraphs.push(...numbers.map((number) => [number]), [line.text])
      isItem = LIST_ITEM.test(line.text)
    }
    previous = line
  }
  return [...paragraphs.map((parts) => parts.join('')), ...passedNumbers]
}

/** A line as it runs on. A hyphen at its end stays, unless the text also has the word without one. */
function openEnd(text: string, next: string, isWritten: (word: string) => boolean): string {
  const [, head] = /(?<!\p{L})(\p{L}+)-$/u.exec(text.slice(-40)) ?? []
  const tail = /^\p{Ll}+/u.exec(next)?.[0]
  if (!head || !tail) return text + jointOf(text, next)
  return isWritten(head + tail) ? text.slice(0, -1) : text
}

/** Each once: a whole book takes too long to look through at every hyphen. */
function differentWords(text: string): string {
  const words = text.matchAll(/[\p{Lu}\p{Ll}]+/gu).map(([word]) => word)
  return [...new Set(words)].join(' ')
}
