import type { ReadableDatabase, WritableDatabase } from '#main/db/handle.ts'
import { storedJson, upsertRow } from '#main/db/rows.ts'
import type { ProviderRow } from '#main/store/normalizers/provider.ts'
import type { Provider } from '#shared/providers.ts'

const routeColumns = [
  'default_provider_id',
  'reading_assistant_provider_id',
  'review_assistant_provider_id',
  'bilingual_translation_provider_id',
]

/** In the order they were added. */
export function readProviderRows(db: ReadableDatabase): ProviderRow[] {
  return db.all('select * from providers order by rowid')
}

export function readProviderRow(db: WritableDatabase, id: string): ProviderRow | undefined {
  return db.get('select * from providers where id = ?', id)
}

/** `legacyApiKey` is a key that an earlier version left in the row and the keychain has not yet taken. */
export function upsertProvider(
  db: WritableDatabase,
  provider: Provider,
  apiKeyRef: string | undefined,
  legacyApiKey = '',
): void {
  upsertRow(db, 'providers', {
    id: provider.id,
    name: provider.name,
    type: provider.type,
    preset_id: provider.presetId ?? null,
    logo: provider.logo ?? null,
    base_url: provider.baseUrl,
    api_key: legacyApiKey,
    api_key_ref: apiKeyRef ?? null,
    model_name: provider.modelName,
    model_names: storedJson(provider.modelNames ?? null),
    model_input_mode: provider.modelInputMode,
    reasoning_effort: provider.reasoningEffort,
    created_at: provider.createdAt,
    updated_at: provider.updatedAt,
  })
}

/** Its agents go with it, and the routes that name it are cleared. */
export function deleteProviderRow(db: WritableDatabase, id: string): void {
  for (const route of routeColumns) db.run(`update app_settings set ${route} = null where ${route} = ?`, id)
  db.run('delete from providers where id = ?', id)
}
