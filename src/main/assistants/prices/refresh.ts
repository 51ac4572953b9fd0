import { setImmediate as nextTurn } from 'node:timers/promises'
import { withDatabaseLease, type WritableDatabase } from '#main/db/connection.ts'
import { backfillRunCosts } from '#main/store/agents/run-cost.ts'
import { readNewestPriceFetch, upsertModelPrices } from '#main/store/store-model-pricing.ts'
import { CATALOGUE_NAME, fetchCataloguePrices } from './catalogue.ts'

export interface ModelPriceRefreshResult {
  refreshed: boolean
  recordCount: number
  reason: 'fresh_cache' | 'updated'
}

const STALE_AFTER_MS = 86_400_000

/** Fetches new prices if the stored ones are a day old. Then calculates the cost of runs that have none yet. */
export async function refreshModelPrices({
  signal,
}: { signal?: AbortSignal } = {}): Promise<ModelPriceRefreshResult> {
  const step = async <T>(work: (db: WritableDatabase) => T): Promise<T> => {
    await nextTurn()
    signal?.throwIfAborted()
    return withDatabaseLease(work)
  }

  const lastFetchedAt = await step(readNewestPriceFetch)
  const isFresh = lastFetchedAt ? Date.now() - Date.parse(lastFetchedAt) < STALE_AFTER_MS : false
  if (isFresh) {
    await step(backfillRunCosts)
    return { refreshed: false, recordCount: 0, reason: 'fresh_cache' }
  }

  const fetchedAt = new Date().toISOString()
  const prices = await fetchCataloguePrices(signal)
  await step((db) => upsertModelPrices(db, prices, CATALOGUE_NAME, fetchedAt))
  await step(backfillRunCosts)
  return { refreshed: true, recordCount: prices.length, reason: 'updated' }
}
