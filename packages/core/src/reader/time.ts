/** Milliseconds to sort by: a time that does not parse counts as the epoch. */
export function timeOrEpoch(time: string): number {
  return Date.parse(time) || 0
}
