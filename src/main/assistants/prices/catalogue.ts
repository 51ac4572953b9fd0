import { setImmediate as nextTurn } from 'node:timers/promises'
import { z } from 'zod'
import { serviceOrigin } from '#main/app/service-origins.ts'
import type { CataloguePrice } from '#main/store/store-model-pricing.ts'
import { networkFailureReason, readBounded, withTimeout } from '#shared/http.ts'
import { errorMessage } from '#shared/runtime-guards.ts'

export const CATALOGUE_NAME = 'models.dev'

const REQUEST_LIMIT_MS = 15_000
/** Some ten times the catalogue's size. */
const MAX_CATALOGUE_BYTES = 32 * 1024 * 1024

const price = z.number().optional()
const modelSchema = z.object({
  id: z.string().optional(),
  cost: z.object({ input: price, output: price, cache_read: price, cache_write: price }).optional(),
})
const providerSchema = z.object({
  id: z.string().optional(),
  models: z.record(z.string(), modelSchema).optional(),
})

/** Every model of the public catalogue that has a price. One malformed entry fails the whole. */
export async function fetchCataloguePrices(signal?: AbortSignal): Promise<CataloguePrice[]> {
  const bytes = await fetchPriceCatalogue(withTimeout(REQUEST_LIMIT_MS, signal))
  try {
    if (!bytes) throw new Error(`More than ${MAX_CATALOGUE_BYTES} bytes`)
    return await readPrices(bytes)
  } catch (cause) {
    throw new Error(`${CATALOGUE_NAME} 响应解析失败：${errorMessage(cause)}`, { cause })
  }
}

async function fetchPriceCatalogue(signal: AbortSignal): Promise<Uint8Array | null> {
  function failed(cause: unknown): never {
    const reason = signal.aborted ? '请求超时' : `请求失败：${networkFailureReason(cause)}`
    throw new Error(`${CATALOGUE_NAME} ${reason}`, { cause })
  }
  const response = await fetch(`${serviceOrigin('prices')}/api.json`, { signal }).catch(failed)
  if (response.ok) return readBounded(response, MAX_CATALOGUE_BYTES).catch(failed)
  await response.body?.cancel()
  throw new Error(`${CATALOGUE_NAME} 返回 ${response.status}`)
}

/** The document has megabytes: decoding, parsing and each provider get a turn of their own. */
async function readPrices(bytes: Uint8Array): Promise<CataloguePrice[]> {
  const text = new TextDecoder().decode(bytes)
  await nextTurn()
  const providers = z.record(z.string(), z.unknown()).parse(JSON.parse(text))
  const prices: CataloguePrice[] = []
  for (const [providerKey, entry] of Object.entries(providers)) {
    await nextTurn()
    const provider = providerSchema.parse(entry)
    const providerId = provider.id?.trim() || providerKey
    for (const [modelKey, { id, cost = {} }] of Object.entries(provider.models ?? {})) {
      const { input = null, output = null, cache_read: read = null, cache_write: write = null } = cost
      if ((input ?? output ?? read ?? write) !== null)
        prices.push([providerId, id?.trim() || modelKey, input, output, read, write])
    }
  }
  return prices
}
