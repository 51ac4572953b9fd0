/** How far a reader has come in a whole of so many screens. */
export interface WayRead {
  share: number
  screens: number
}

/** Whoever has gone so far from a passage reads on, and no longer looks something up. */
export const READ_ON_SCREENS = 3

/** Another font size leaves the share as it is, and a picture that arrives below the screens that were read. */
export function screensBetween(a: WayRead, b: WayRead): number {
  return Math.min(
    Math.abs(a.share - b.share) * b.screens,
    Math.abs(a.share * a.screens - b.share * b.screens),
  )
}
