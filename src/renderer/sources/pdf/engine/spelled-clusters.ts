import type { DrawnCharacter } from './right-to-left.ts'

/** Devanagari to Burmese, and Khmer: several glyphs often draw one syllable. */
export const CLUSTERED = /[\u0900-\u109f\u1780-\u17ff]/

/** A letter with its signs: PDFium draws all its characters from one place. */
interface Cluster extends DrawnCharacter {
  lastIndex: number
}

/**
 * The indexes of characters that PDFium adds where a file spells out a syllable for all its glyphs, as browsers do. It
 * takes the room of the glyphs after the first for a blank, and repeats the syllable when one of them stands further on.
 */
export function strayCharacters(characters: readonly DrawnCharacter[], printed: string): Set<number> {
  const clusters = clustersOf(characters)
  const drawsBlanks = characters.some(({ text }) => text === ' ')
  const stray = new Set<number>()
  for (const [at, cluster] of clusters.entries()) {
    if (cluster.lastIndex === cluster.index) continue
    const isRepeated = clusters
      .slice(Math.max(0, at - 3), at)
      .some((other) => other.text === cluster.text && other.y === cluster.y && overlap(other, cluster))
    if (isRepeated) for (let index = cluster.index; index <= cluster.lastIndex; index++) stray.add(index)

    const next = clusters[at + 1]
    if (!drawsBlanks || !next || next.y !== cluster.y || next.left - cluster.right > cluster.fontSize)
      continue
    for (let index = cluster.lastIndex + 1; index < next.index; index++)
      if (printed.charAt(index) === ' ') stray.add(index)
  }
  return stray
}

function clustersOf(characters: readonly DrawnCharacter[]): Cluster[] {
  const clusters: Cluster[] = []
  for (const one of characters) {
    const last = clusters.at(-1)
    if (last && Math.abs(one.x - last.x) < 0.01 && one.y === last.y)
      Object.assign(last, { text: last.text + one.text, right: one.right, lastIndex: one.index })
    else clusters.push({ ...one, lastIndex: one.index })
  }
  return clusters
}

const overlap = (one: Cluster, other: Cluster) => one.left < other.right && other.left < one.right
