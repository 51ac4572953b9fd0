/** A word's place in its text, and when its reveal starts. */
export type ScheduledWord = { from: number; to: number; startsAt: number }

export type StreamingReveal = { messageId: string; length: number; words: ScheduledWord[] }

const longestStepMs = 26
/** The length of the animation in word-reveal.css. */
const revealMs = 900
const streamingSpreadMs = 150

let segmenter: Intl.Segmenter | undefined

/** Spreads the words from `offset` on over a time; punctuation counts as a word, white space does not. */
export function scheduleWords(text: string, start: number, spread: number, offset = 0): ScheduledWord[] {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' })
  const words = [...segmenter.segment(text.slice(offset))].filter(({ segment }) => /\S/.test(segment))
  const step = Math.min(longestStepMs, spread / Math.max(1, words.length))
  return words.map(({ index, segment }, position) => ({
    from: offset + index,
    to: offset + index + segment.length,
    startsAt: start + position * step,
  }))
}

/** Keeps the words still under way and adds what has arrived. A message's first text shows at once. */
export function advanceReveal(
  previous: StreamingReveal | null,
  messageId: string,
  text: string,
  now: number,
): StreamingReveal {
  if (previous?.messageId !== messageId) return { messageId, length: text.length, words: [] }
  const underWay = previous.words.filter((word) => word.startsAt + revealMs > now && word.to <= text.length)
  const arrived = scheduleWords(text, now, streamingSpreadMs, previous.length)
  return { messageId, length: text.length, words: [...underWay, ...arrived] }
}

/** Cuts a stretch of the text that begins at `offset` into plain pieces and pieces of scheduled words. */
export function splitAtWords(text: string, offset: number, words: ScheduledWord[]) {
  const pieces: { text: string; startsAt?: number }[] = []
  let cut = 0
  for (const word of words) {
    const [from, to] = [Math.max(word.from - offset, 0), Math.min(word.to - offset, text.length)]
    if (from >= to) continue
    if (from > cut) pieces.push({ text: text.slice(cut, from) })
    pieces.push({ text: text.slice(from, to), startsAt: word.startsAt })
    cut = to
  }
  if (cut < text.length) pieces.push({ text: text.slice(cut) })
  return pieces
}
