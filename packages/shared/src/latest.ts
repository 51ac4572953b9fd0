/** Lets only the newest of several requests count. */
export function createLatest() {
  let newest: object | undefined
  return {
    /** Overtakes the requests before it. The function it gives tells whether this one is still the newest. */
    begin: (): (() => boolean) => {
      const request = (newest = {})
      return () => newest === request
    },
    /** Overtakes every request under way. */
    cancel: () => void (newest = undefined),
  }
}
