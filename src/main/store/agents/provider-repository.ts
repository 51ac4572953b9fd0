import { eq, sql } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { appSettings, providers } from '#main/db/schema.ts'
import type { ProviderRow } from '#main/store/normalizers/provider.ts'
import type { Provider } from '#shared/providers.ts'

const routeColumns = [
  'defaultProviderId',
  'readingAssistantProviderId',
  'reviewAssistantProviderId',
  'bilingualTranslationProviderId',
] as const

/** In the order they were added. */
export function readProviderRows(db: StoreDatabase): ProviderRow[] {
  return db
    .select()
    .from(providers)
    .orderBy(sql`rowid`)
    .all()
}

export function readProviderRow(db: StoreDatabase, id: string): ProviderRow | undefined {
  return db.select().from(providers).where(eq(providers.id, id)).get()
}

/** `legacyApiKey` is a key that an earlier version left in the row and the keychain has not yet taken. */
export function upsertProvider(
  db: StoreDatabase,
  provider: Provider,
  apiKeyRef: string | undefined,
  legacyApiKey = '',
): void {
  const { id, createdAt, hasApiKey: _derived, presetId, logo, modelNames, ...rest } = provider
  const fields = {
    ...rest,
    presetId: presetId ?? null,
    logo: logo ?? null,
    modelNames: modelNames ?? null,
    apiKey: legacyApiKey,
    apiKeyRef: apiKeyRef ?? null,
  }
  db.insert(providers)
    .values({ id, createdAt, ...fields })
    .onConflictDoUpdate({ target: providers.id, set: fields })
    .run()
}

/** Its agents go with it, and the routes that name it are cleared. */
export function deleteProviderRow(db: StoreDatabase, id: string): void {
  for (const route of routeColumns) {
    db.update(appSettings)
      .set({ [route]: null })
      .where(eq(appSettings[route], id))
      .run()
  }
  db.delete(providers).where(eq(providers.id, id)).run()
}
