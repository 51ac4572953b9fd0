export type KeyedQueue = <T>(key: string, work: () => T | Promise<T>) => Promise<T>

/** Runs the pieces of work of one key one after another, whatever their outcome. Keys do not wait for each other. */
export function createKeyedQueue(): KeyedQueue {
  const lastOfKey = new Map<string, Promise<unknown>>()
  return (key, work) => {
    const result = (lastOfKey.get(key) ?? Promise.resolve()).then(work)
    const release = () => {
      if (lastOfKey.get(key) === settled) lastOfKey.delete(key)
    }
    const settled = result.then(release, release)
    lastOfKey.set(key, settled)
    return result
  }
}
