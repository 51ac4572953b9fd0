import { join, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { getUserDataPath } from '#main/app/environment.ts'
import { executorOf, type SqliteExecutor } from './executor.ts'
import type { StoreDatabase } from './handle.ts'
import { openDatabaseFile } from './open.ts'

export type { StoreDatabase, StoreQueries } from './handle.ts'

export interface DatabaseLifecycle {
  /** Draining refuses new leases; replacing refuses the database itself. */
  state: 'open' | 'draining' | 'replacing'
  /** Counts the connections opened so far. */
  generation: number
  leases: number
}

const lifecycle: DatabaseLifecycle = { state: 'open', generation: 0, leases: 0 }
let handle: StoreDatabase | undefined
let onLeasesDrained: (() => void) | undefined
let loan: { returned: Promise<void>; recall: AbortController } | undefined

const IDLE_CHECK_MS = 5

export function getDataDirectoryPath(): string {
  return resolve(getUserDataPath())
}

export function getDatabasePath(): string {
  return join(getDataDirectoryPath(), 'varelith.sqlite')
}

/** The one connection of the main process, opened on first use. Do not keep it past a lease. */
export function getDatabase(): StoreDatabase {
  if (lifecycle.state === 'replacing') throw new Error('DATA_MANAGEMENT_DATABASE_REPLACING')
  if (!handle) {
    handle = openDatabaseFile(getDatabasePath())
    lifecycle.generation++
  }
  return handle
}

export function getSqliteExecutor(): SqliteExecutor {
  return executorOf(getDatabase())
}

export const getReadingMemorySqliteExecutor = getSqliteExecutor

export function closeDatabase(): void {
  handle?.$client.close()
  handle = undefined
}

export function readDatabaseLifecycle(): DatabaseLifecycle {
  return { ...lifecycle }
}

/**
 * Keeps a restore waiting while `work` runs: hold it for database steps, never for a wait on a person or the
 * network. With a `generation` read earlier, the work is refused when the database was replaced since.
 * While the database is lent, the work waits.
 */
export async function withDatabaseLease<T>(work: () => T | Promise<T>, generation?: number): Promise<T> {
  if (lifecycle.state !== 'open' || (generation !== undefined && generation !== lifecycle.generation)) {
    throw new Error('DATA_MANAGEMENT_DATABASE_REPLACING')
  }
  lifecycle.leases++
  try {
    if (loan) await loan.returned
    return await work()
  } finally {
    if (--lifecycle.leases === 0) onLeasesDrained?.()
  }
}

/**
 * Lets `write` use a connection of another thread. A write of this thread that met its lock would stop the event
 * loop, so it starts once the caller's lease is the only one, and new leases wait until it has ended. No other
 * lease may be waiting for the caller, and `write` takes none.
 */
export async function lendDatabase<T>(write: (recalled: AbortSignal) => Promise<T>): Promise<T> {
  while (lifecycle.leases > 1) await sleep(IDLE_CHECK_MS)
  const returned = Promise.withResolvers<void>()
  loan = { returned: returned.promise, recall: new AbortController() }
  try {
    return await write(loan.recall.signal)
  } finally {
    loan = undefined
    returned.resolve()
  }
}

/** Asks whoever has borrowed the database to give up, for the sake of the writes that wait. */
export function recallDatabase(): void {
  loan?.recall.abort()
}

/** For maintenance only. */
export function setDatabaseState(state: DatabaseLifecycle['state']): void {
  lifecycle.state = state
}

/** For maintenance only: whether the last lease ended in time. */
export async function waitForLeases(timeoutMs: number): Promise<boolean> {
  if (lifecycle.leases === 0) return true
  const { promise, resolve: settle } = Promise.withResolvers<boolean>()
  const timer = setTimeout(settle, timeoutMs, false)
  onLeasesDrained = () => settle(true)
  const drained = await promise
  clearTimeout(timer)
  onLeasesDrained = undefined
  return drained
}
