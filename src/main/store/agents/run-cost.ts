import { and, eq, isNotNull, isNull, sql } from 'drizzle-orm'
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { assistantExecutionRuns, modelPriceRecords, providers } from '#main/db/schema.ts'
import type { AssistantExecutionUsage } from '#shared/agents/assistant-executions.ts'
import { findProviderPreset, isChatGptOAuthProvider, providerPresets } from '#shared/provider-presets.ts'
import type { Provider } from '#shared/providers.ts'
import { uniqueTrimmedStrings } from '#shared/runtime-guards.ts'

export type PricedProvider = Pick<Provider, 'name' | 'modelName' | 'presetId' | 'baseUrl'>
type ModelPrice = typeof modelPriceRecords.$inferSelect

/** In millionths of a US dollar; null without a usage or a stored price. */
export function estimateAssistantRunCostMicros(
  db: StoreDatabase,
  provider: PricedProvider,
  usage: Partial<AssistantExecutionUsage> | undefined,
): number | null {
  const price = usage && findModelPrice(db, provider)
  return price ? calculateCostMicros(usage, price) : null
}

/** Prices the runs that were recorded before their price was known. A cost that is set is never changed. */
export function backfillAssistantExecutionRunCosts(db: StoreDatabase): void {
  const runs = assistantExecutionRuns
  const count = (column: SQLiteColumn) => sql<number>`coalesce(${column}, 0)`
  const unpriced = db
    .select({
      id: runs.id,
      route: {
        name: runs.providerName,
        modelName: runs.modelName,
        presetId: providers.presetId,
        baseUrl: providers.baseUrl,
      },
      usage: {
        inputTokens: count(runs.inputTokens),
        outputTokens: count(runs.outputTokens),
        cachedInputTokens: count(runs.cachedInputTokens),
        cacheWriteTokens: count(runs.cacheWriteTokens),
      },
    })
    .from(runs)
    .leftJoin(providers, eq(providers.id, runs.providerId))
    .where(and(isNull(runs.estimatedCostMicros), isNotNull(runs.inputTokens), isNotNull(runs.outputTokens)))
    .all()

  const executor = executorOf(db)
  const priceOfRoute = new Map<string, ModelPrice | undefined>()
  executor.transaction(() => {
    for (const { id, route, usage } of unpriced) {
      const price = priceOfRoute.getOrInsertComputed(JSON.stringify(route), () =>
        findModelPrice(db, {
          ...route,
          presetId: findProviderPreset(route.presetId)?.id,
          baseUrl: route.baseUrl ?? '',
        }),
      )
      if (!price) continue
      executor.run(
        'update assistant_execution_runs set estimated_cost_micros = ?, currency = ? where id = ?',
        calculateCostMicros(usage, price),
        price.currency,
        id,
      )
    }
  })
}

function findModelPrice(db: StoreDatabase, provider: PricedProvider): ModelPrice | undefined {
  // A subscription is not billed by the token.
  if (isChatGptOAuthProvider(provider)) return undefined
  const providerIds = uniqueTrimmedStrings([
    providerIdFromBaseUrl(provider.baseUrl),
    findProviderPreset(provider.presetId)?.catalogueProviderId,
    provider.name.toLowerCase().replaceAll(/\s+/g, '-'),
  ])
  for (const providerId of providerIds) {
    for (const modelId of uniqueTrimmedStrings([provider.modelName, `xiaomi/${provider.modelName}`])) {
      const named = and(eq(modelPriceRecords.providerId, providerId), eq(modelPriceRecords.modelId, modelId))
      const price = db.select().from(modelPriceRecords).where(named).get()
      if (price) return price
    }
  }
  return undefined
}

function providerIdFromBaseUrl(baseUrl: string): string {
  const host = URL.parse(baseUrl)?.host ?? ''
  const tokenPlan = /^(token-plan-(?:cn|ams|sgp))\.xiaomimimo\.com$/.exec(host)
  if (tokenPlan) return `xiaomi-${tokenPlan[1]}`
  const preset = providerPresets.find((candidate) => URL.parse(candidate.baseUrl)?.host === host)
  return preset?.catalogueProviderId ?? host.replace(/^api\./, '').split('.')[0] ?? ''
}

/** Prices are dollars for a million tokens, so tokens times price gives millionths. */
function calculateCostMicros(usage: Partial<AssistantExecutionUsage>, price: ModelPrice): number {
  const { inputTokens = 0, cachedInputTokens = 0, cacheWriteTokens = 0, outputTokens = 0 } = usage
  const cached = Math.min(cachedInputTokens, inputTokens)
  const inputPrice = price.inputCostPerMillion ?? 0
  return Math.round(
    (inputTokens - cached) * inputPrice +
      cached * (price.cacheReadCostPerMillion ?? inputPrice) +
      cacheWriteTokens * (price.cacheWriteCostPerMillion ?? inputPrice) +
      outputTokens * (price.outputCostPerMillion ?? 0),
  )
}
