import type { PdfTextRun } from './pdf-file.ts'

/** A page's text as its sentences read, and the offsets of the printed text that it leaves out. */
export interface FlowedText {
  text: string
  omitted: ReadonlySet<number>
}

/** What PDFium writes for a hyphen at the end of a line. It mostly leaves out the line end after it. */
export const LINE_END_HYPHEN = '\ufffe'
/** Scripts that are set without blanks, and their punctuation: a line may end anywhere. */
export const UNSPACED =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u3000-\u303f\u30fc\ufe10-\ufe4f\uff00-\uffef]/u

const WIDE = new RegExp(UNSPACED, 'gu')

const LINE_END =
  /(?:[\ufffe\u00ad]|(?<=\p{L})[-\u2010](?= ?[\r\n]))(?: ?[\r\n]+)?|(?<![ \t])[ \t]*[\r\n]\s*/gu
const LIST_ITEM = /^(?:[•▪◦●■□◆·*–-]\s|[•▪◦●■□◆]|\(?\d{1,2}[.)、]\s|\[\d+\]\s)/
/** Are nearly always followed by a hyphen of their own. */
const COMPOUND_HEADS = /^(?:self|well|half|ill|quasi)$/i
/** A line that falls short of this share of the page's usual one, with the next word, is a heading or ends a paragraph. */
const FULL_LINE = 0.88
const FIRST_WORD = /^(?:[\u3040-\u9fff]|[^\s\u3040-\u9fff]+)/

interface Meeting {
  before: string
  after: string
  isFull: boolean
}

/** Joins the lines of each paragraph and the halves of divided words. One line feed stays between paragraphs. */
export function flowPrintedText(printed: string): FlowedText {
  const ends = printed.matchAll(LINE_END).toArray()
  const lines = printed.split(LINE_END)
  const lowered = printed.toLowerCase()
  const widths = lines.map(widthOf)
  const fullWidth = FULL_LINE * usualWidth(widths)
  const omitted = new Set<number>()
  let text = lines[0] ?? ''
  for (const [i, { 0: end, index }] of ends.entries()) {
    const [before = '', after = ''] = [lines[i], lines[i + 1]]
    const firstWord = FIRST_WORD.exec(after)?.[0] ?? ''
    const isFull = (widths[i] ?? 0) + widthOf(firstWord) >= fullWidth
    const meeting = { before: before.slice(-80), after, isFull }
    const joint = /^\s/.test(end) ? lineJoint(meeting) : hyphenJoint(meeting, end, lowered)
    for (let at = joint.length; at < end.length; at++) omitted.add(index + at)
    text += joint + after
  }
  return { text, omitted }
}

/** In half widths: a Chinese or Japanese character is as wide as two Latin ones. */
function widthOf(line: string): number {
  return line.length + (line.match(WIDE)?.length ?? 0)
}

/** Half of the page's text stands in lines that are at least as wide. */
function usualWidth(widths: number[]): number {
  const half = widths.reduce((sum, width) => sum + width, 0) / 2
  let passed = 0
  return widths.toSorted((a, b) => b - a).find((width) => (passed += width) >= half) ?? 0
}

function lineJoint({ before, after, isFull }: Meeting): string {
  const [last, first] = [before.slice(-1), after.charAt(0)]
  if (!last || !first || LIST_ITEM.test(after)) return '\n'
  const isUnspaced = UNSPACED.test(last + first)
  // Vertical text often comes one character a line.
  if (isUnspaced && (before.length === 1 || /[，、]/.test(last))) return ''
  const goesOn = /\p{Ll}/u.test(first) || last === ','
  // Rows of a table or of the contents are full too.
  if (!goesOn && (!isFull || /[\d\s]\d$/.test(before))) return '\n'
  return isUnspaced || /\S[\p{Pd}/]$/u.test(before) ? '' : ' '
}

/** A hyphen stays where it belongs to the word: in a name, a longer compound, or one that the page has elsewhere. */
function hyphenJoint({ before, after }: Meeting, end: string, page: string): string {
  if (end.startsWith('\u00ad')) return ''
  const head = /(?<![\p{L}-])[\p{L}-]*$/u.exec(before)?.[0] ?? ''
  const tail = /^[\p{L}-]*/u.exec(after)?.[0] ?? ''
  const isDivided = head !== '' && (/^\p{Ll}/u.test(tail) || /^\p{Lu}{4,}$/u.test(head + tail))
  const isCompound =
    (head + tail).includes('-') || COMPOUND_HEADS.test(head) || page.includes(`${head}-${tail}`.toLowerCase())
  return isDivided && !isCompound ? '' : '-'
}

/** The runs of the printed text as runs of the flowed one. */
export function flowRuns(runs: readonly PdfTextRun[], { omitted }: FlowedText): PdfTextRun[] {
  let charStart = 0
  return runs.map((run) => {
    const glyphs = run.glyphs.filter((_, index) => !omitted.has(run.charStart + index))
    charStart += glyphs.length
    return { ...run, charStart: charStart - glyphs.length, glyphs }
  })
}
