import { logError } from '#main/app/logger.ts'
import { deleteStoredSecret, saveProviderApiKey } from '#main/app/secrets.ts'
import { readDatabaseLifecycle, withDatabaseLease } from '#main/db/connection.ts'
import { emptyWriteAheadLog } from '#main/db/files.ts'
import { connectionOf, type WritableDatabase } from '#main/db/handle.ts'
import { withinKeychainWait } from './agents/keychain-wait.ts'
import { readProviderRows } from './agents/provider-repository.ts'

let running: Promise<void> | undefined

/** Moves provider keys that lie in the database in the clear into the keychain. Callers share one run. */
export function migrateProviderApiKeys(): Promise<void> {
  running ??= moveKeys().finally(() => (running = undefined))
  return withinKeychainWait(running)
}

async function moveKeys(): Promise<void> {
  const { rows, generation } = await withDatabaseLease((db) => ({
    rows: readProviderRows(db).filter((row) => row.api_key.trim()),
    generation: readDatabaseLifecycle().generation,
  }))
  let moved = 0
  for (const { id, api_key: apiKey } of rows) {
    try {
      const apiKeyRef = await saveProviderApiKey(id, apiKey.trim())
      // A locked keychain may have waited for long, and the reader have changed or removed the key since.
      const sql = `update providers set api_key = '', api_key_ref = ? where id = ? and api_key = ?`
      const { changes } = await withDatabaseLease((db) => db.run(sql, apiKeyRef, id, apiKey), generation)
      if (changes > 0) moved++
      else await deleteStoredSecret(apiKeyRef)
    } catch (error) {
      logError('provider.migrate_api_key_failed', error, { providerId: id, legacySecretRetained: true })
    }
  }
  if (moved > 0)
    await withDatabaseLease(eraseFreedPages, generation).catch((error: unknown) =>
      logError('provider.migrate_api_key_cleanup_failed', error),
    )
}

/** The vacuum comes first: it writes through the log, and the old pages stay in the file until the checkpoint. */
function eraseFreedPages(db: WritableDatabase): void {
  db.exec('vacuum')
  emptyWriteAheadLog(connectionOf(db))
}
