import { perDatabase } from './executor.ts'
import type { StoreDatabase } from './handle.ts'

/** Values derived from the database, each kept until the next write. Not for use inside a transaction. */
export interface ReadCache<Value> {
  get(db: StoreDatabase, key?: string): Value | undefined
  set(db: StoreDatabase, value: Value, key?: string): Value
}

const stampReader = perDatabase(({ $client: connection }) => {
  const ownChanges = connection.prepare<[], number>('select total_changes()').pluck()
  const otherConnections = connection.prepare<[], number>('pragma data_version').pluck()
  return () => `${ownChanges.get()}:${otherConnections.get()}`
})

export function createReadCache<Value>(): ReadCache<Value> {
  const cacheOf = perDatabase(() => ({ stamp: '', values: new Map<string, Value>() }))

  function currentValues(db: StoreDatabase): Map<string, Value> {
    const cache = cacheOf(db)
    const stamp = stampReader(db)()
    if (stamp !== cache.stamp) cache.values.clear()
    cache.stamp = stamp
    return cache.values
  }

  return {
    get: (db, key = '') => currentValues(db).get(key),
    set(db, value, key = '') {
      currentValues(db).set(key, value)
      return value
    },
  }
}
