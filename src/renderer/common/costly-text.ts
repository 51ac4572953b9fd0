// Three things make a text slow to lay out: endless words, changes of text direction, and changes of font. This file
// counts them, and splits texts that have too many.

/** A word with at least this many letters is endless. */
export const ENDLESS_WORD_LENGTH = 250
/** The layout cost of each letter of an endless word, and of each change of direction. A change of font costs 1. */
const COSTLY_CHARACTER_COST = 4
/** The layout cost that every character adds. */
const CHARACTER_COST = 0.03

export interface TextMeasures {
  layoutCost: number
  /** How many letters belong to endless words. */
  endlessLetters: number
  /** The length of the last word so far, which may continue in the next text. */
  lastWordLength: number
}

/** Measures a text. Its first word continues the last one of the previous text, which has `lengthBefore` letters. */
export function measureText(text: string, lengthBefore: number): TextMeasures {
  const firstGap = text.search(GAP)
  const firstWordLength = firstGap >= 0 ? firstGap : text.length
  const wordLengthSoFar = lengthBefore + firstWordLength
  // `COSTLY` doesn't match the rest of an endless word if that rest is short.
  const isUnmatchedRest = firstWordLength < ENDLESS_WORD_LENGTH && wordLengthSoFar >= ENDLESS_WORD_LENGTH

  let endlessLetters = isUnmatchedRest ? firstWordLength : 0
  let directionChanges = 0
  for (const [match] of text.matchAll(COSTLY)) {
    if (match.length >= ENDLESS_WORD_LENGTH) endlessLetters += match.length
    else directionChanges += match.length
  }
  const costlyCharacters = endlessLetters + directionChanges
  const fontChanges = text.match(FONT_END)?.length ?? 0
  return {
    layoutCost: COSTLY_CHARACTER_COST * costlyCharacters + fontChanges + CHARACTER_COST * text.length,
    endlessLetters,
    lastWordLength: firstGap >= 0 ? lengthOfLastWord(text) : wordLengthSoFar,
  }
}

/** Returns at most `ENDLESS_WORD_LENGTH`. */
const lengthOfLastWord = (text: string) => LAST_WORD.exec(text.slice(-ENDLESS_WORD_LENGTH))?.[0].length ?? 0

// Sets of characters, written as between the square brackets of a pattern.
const WIDE_LETTERS = String.raw`\p{sc=Han}\p{sc=Hira}\p{sc=Kana}`
const WIDE_MARKS = String.raw`\u3000-\u303f\uff00-\uffef`
const RIGHT_TO_LEFT = String.raw`\u0590-\u08ff\u200f\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}`
/** All characters after the basic Latin ones that are in none of the sets above, such as Cyrillic letters. */
const OTHERS = String.raw`^\0-\u024f${WIDE_MARKS}${WIDE_LETTERS}${RIGHT_TO_LEFT}`
/** Where a line can always break: at spaces, except non-breaking ones, and in Chinese and Japanese. */
const GAPS = String.raw`\t-\r \u2000-\u2006\u2008-\u200b\u2028\u2029${WIDE_MARKS}${WIDE_LETTERS}`

const GAP = new RegExp(`[${GAPS}]`, 'u')
const LAST_WORD = new RegExp(`[^${GAPS}]*$`, 'u')
/** Matches endless words, and the single characters at which the text direction changes. */
const COSTLY = new RegExp(
  [
    `(?<![^${GAPS}])[^${GAPS}]{${ENDLESS_WORD_LENGTH},}`,
    // An invisible mark that changes the text direction.
    String.raw`[\u202a-\u202e\u2066-\u2069]`,
    // The last character from right to left before a number, or before a letter from left to right.
    String.raw`[${RIGHT_TO_LEFT}](?=[^\p{L}\p{N}${RIGHT_TO_LEFT}]*(?:[^\P{L}${RIGHT_TO_LEFT}]|\p{N}))`,
  ].join('|'),
  'gu',
)
/**
 * Matches the last character of each run that may need another font than Latin text: CJK punctuation, CJK characters,
 * or others such as Cyrillic letters.
 */
const FONT_END = new RegExp(
  [WIDE_MARKS, WIDE_LETTERS, OTHERS].map((face) => `[${face}](?![${face}])`).join('|'),
  'gu',
)

/** Splits a text into pieces. The characters that `COSTLY` matches in a piece cost at most `mostCost`. */
export function splitText(text: string, mostCost: number, isCode: boolean): string[] {
  return splitIntoPassages(text, isCode).flatMap((passage) => splitAtCost(passage, mostCost))
}

/** In characters. */
const LONGEST_PASSAGE = 4000

/** Splits a text after sentences or lines of code, or at least between words. */
function splitIntoPassages(text: string, isCode: boolean): string[] {
  const upToEnd = isCode ? UP_TO_LINE_BREAK : UP_TO_SENTENCE_END
  const passages: string[] = []
  let start = 0
  while (text.length - start > LONGEST_PASSAGE) {
    const most = text.slice(start, endOfCharacter(text, start + LONGEST_PASSAGE))
    const passage = upToEnd.exec(most)?.[0] ?? UP_TO_GAP.exec(most)?.[0] ?? most
    passages.push(passage)
    start += passage.length
  }
  return [...passages, text.slice(start)]
}

function splitAtCost(text: string, mostCost: number): string[] {
  const charactersPerPiece = mostCost / COSTLY_CHARACTER_COST
  const pieces: string[] = []
  let start = 0
  /** How many more costly characters fit into the piece that begins at `start`. */
  let room = charactersPerPiece
  for (const { 0: match, index } of text.matchAll(COSTLY)) {
    const matchEnd = index + match.length
    let countedEnd = index
    while (matchEnd - countedEnd >= room) {
      countedEnd = endOfCharacter(text, countedEnd + room)
      pieces.push(text.slice(start, countedEnd))
      start = countedEnd
      room = charactersPerPiece
    }
    room -= matchEnd - countedEnd
  }
  return [...pieces, text.slice(start)].filter(Boolean)
}

/** Returns `end`, moved by one if a surrogate pair would be split there. */
const endOfCharacter = (text: string, end: number) =>
  /[\udc00-\udfff]/.test(text.charAt(end)) ? end + 1 : end

export const endsSentence = (text: string) => ENDS_SENTENCE.test(text.slice(-LONGEST_SENTENCE_END))

/** The punctuation mark at the end of a sentence, with the quotes and brackets after it. */
const SENTENCE_END = String.raw`(?:[。！？…][”’」』）]*|[.!?]["”’)]*\s)`
/** In characters. */
const LONGEST_SENTENCE_END = 8
const ENDS_SENTENCE = new RegExp(`${SENTENCE_END}$`, 'u')
const UP_TO_SENTENCE_END = new RegExp(`^.*${SENTENCE_END}`, 'su')
const UP_TO_LINE_BREAK = /^.*\n/s
const UP_TO_GAP = new RegExp(`^.*[${GAPS}]`, 'su')
