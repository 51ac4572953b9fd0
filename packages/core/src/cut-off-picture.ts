/** What the last bytes of a whole picture hold. Trailing data may hide it, so its lack is only a suspicion. */
const endings: [signature: string, ending: string][] = [
  ['\xff\xd8', '\xff\xd9'],
  ['\x89PNG', 'IEND'],
  ['GIF8', ';'],
]

/** So much of a file's head and of its tail is asked for. */
export const PICTURE_EDGE_BYTES = 63

/** Both edges with a character for each byte. */
export function lacksPictureEnding(head: string, tail: string): boolean {
  const ending = endings.find(([signature]) => head.startsWith(signature))?.[1]
  return ending !== undefined && !tail.includes(ending)
}

/** A file that was cut off is drawn as far as it goes, and counts as loaded. Takes the shades row by row. */
export function endsBlank(shades: ArrayLike<number>): boolean {
  const lowerHalf = Array.from(shades).slice(shades.length / 2)
  return Math.max(...lowerHalf) - Math.min(...lowerHalf) < 4
}
