import { eq } from 'drizzle-orm'
import { logError } from '#main/app/logger.ts'
import { saveProviderApiKey } from '#main/app/secrets.ts'
import {
  getDatabase,
  readDatabaseLifecycle,
  withDatabaseLease,
  type StoreDatabase,
} from '#main/db/connection.ts'
import { emptyWriteAheadLog } from '#main/db/files.ts'
import { providers } from '#main/db/schema.ts'
import { withinKeychainWait } from './agents/keychain-wait.ts'
import { readProviderRows } from './agents/provider-repository.ts'

const runs = new WeakMap<StoreDatabase, Promise<void>>()

/**
 * Moves provider keys that lie in the database in the clear into the keychain. Callers share one run for each
 * connection; after a key was left behind, the next call tries again.
 */
export function migrateProviderApiKeys(db: StoreDatabase): Promise<void> {
  return runs.getOrInsertComputed(db, () =>
    withinKeychainWait(
      moveKeys(db).then(
        (complete) => {
          if (!complete) runs.delete(db)
        },
        (error: unknown) => {
          runs.delete(db)
          throw error
        },
      ),
    ),
  )
}

/** The open database, once that move has been tried. */
export async function migratedDatabase(): Promise<StoreDatabase> {
  const db = getDatabase()
  await migrateProviderApiKeys(db)
  return db
}

async function moveKeys(db: StoreDatabase): Promise<boolean> {
  const rows = readProviderRows(db).filter((row) => row.apiKey.trim())
  const { generation } = readDatabaseLifecycle()
  let moved = 0
  for (const { id, apiKey } of rows) {
    try {
      const apiKeyRef = await saveProviderApiKey(id, apiKey.trim())
      await withDatabaseLease(
        () => db.update(providers).set({ apiKey: '', apiKeyRef }).where(eq(providers.id, id)).run(),
        generation,
      )
      moved++
    } catch (error) {
      logError('provider.migrate_api_key_failed', error, { providerId: id, legacySecretRetained: true })
    }
  }
  if (moved > 0) {
    await withDatabaseLease(() => eraseFreedPages(db), generation).catch((error: unknown) =>
      logError('provider.migrate_api_key_cleanup_failed', error),
    )
  }
  return moved === rows.length
}

/** The vacuum comes first: it writes through the log, and the old pages stay in the file until the checkpoint. */
function eraseFreedPages(db: StoreDatabase): void {
  db.$client.exec('vacuum')
  emptyWriteAheadLog(db.$client)
}
