import { perDatabase, type ReadableDatabase } from '#main/db/handle.ts'
import { changeStamp } from '#main/db/read-cache.ts'

export interface Costed<Value> {
  value: Value
  costMs: number
}

interface Kept<Value> {
  stamp: string
  value: Promise<Value>
  keepUntil: number
}

const restFactor = 20
const negligibleMs = 15
const maxKept = 16

let epoch = 0

/** After a change so great that no figure from before it may be shown. */
export function forgetPolledReads(): void {
  epoch++
}

/** Counts processor time, which neither a worker's start nor a busy machine adds to. */
export function withCost<Value>(read: () => Value): Costed<Value> {
  const before = process.threadCpuUsage()
  const value = read()
  const { user, system } = process.threadCpuUsage(before)
  return { value, costMs: (user + system) / 1000 }
}

/**
 * For figures of the whole library that windows ask for again and again. One is kept until the next write, and
 * a costly one beyond that, for twenty times what it cost.
 */
export function polledRead<Args extends unknown[], Value>(
  read: (db: ReadableDatabase, ...args: Args) => Promise<Costed<Value>>,
): (db: ReadableDatabase, ...args: Args) => Promise<Value> {
  const keptIn = perDatabase(() => new Map<string, Kept<Value>>())

  return (db, ...args) => {
    const [all, key, stamp] = [keptIn(db), JSON.stringify([epoch, args]), changeStamp(db)]
    const known = all.get(key)
    if (known && (known.stamp === stamp || performance.now() < known.keepUntil)) return known.value

    const value = read(db, ...args).then(
      ({ value: result, costMs }) => {
        if (costMs > negligibleMs) kept.keepUntil = performance.now() + costMs * restFactor
        return result
      },
      (error: unknown) => {
        all.delete(key)
        throw error
      },
    )
    const kept: Kept<Value> = { stamp, value, keepUntil: 0 }
    if (all.size >= maxKept) all.clear()
    all.set(key, kept)
    return value
  }
}
