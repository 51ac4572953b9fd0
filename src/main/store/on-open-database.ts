import { getDatabase, type StoreDatabase } from '#main/db/connection.ts'

/** A repository operation on whichever database is open when it is called. The caller holds the lease. */
export function onOpenDatabase<Args extends unknown[], Result>(
  operation: (db: StoreDatabase, ...args: Args) => Result,
): (...args: Args) => Result {
  return (...args) => operation(getDatabase(), ...args)
}
