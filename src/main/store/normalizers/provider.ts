import type { providers } from '#main/db/schema.ts'
import { definedFields } from '#shared/defined-fields.ts'
import { findProviderPreset } from '#shared/provider-presets.ts'
import { providerTypes, reasoningEfforts, type Provider } from '#shared/providers.ts'
import { memberOf, stringField, uniqueTrimmedStrings } from '#shared/runtime-guards.ts'

export type ProviderRow = typeof providers.$inferSelect

/** The record never carries the key, not even one that still lies in the row. */
export function rowToProvider(row: ProviderRow): Provider {
  const preset = findProviderPreset(row.presetId ?? undefined)
  return definedFields<Provider>({
    id: row.id,
    name: row.name,
    type: preset?.type ?? memberOf(providerTypes, row.type) ?? 'openai-chat',
    presetId: preset?.id,
    logo: row.logo || undefined,
    baseUrl: row.baseUrl,
    apiKey: '',
    hasApiKey: Boolean(row.apiKeyRef),
    modelName: row.modelName,
    modelNames: Array.isArray(row.modelNames)
      ? uniqueTrimmedStrings(row.modelNames.map(stringField))
      : undefined,
    modelInputMode: row.modelInputMode === 'custom' ? 'custom' : 'list',
    reasoningEffort: memberOf(reasoningEfforts, row.reasoningEffort) ?? 'none',
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
  })
}
