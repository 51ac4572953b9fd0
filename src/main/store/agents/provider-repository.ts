import { eq, sql } from 'drizzle-orm'
import { logError } from '#main/app/logger.ts'
import { deleteStoredSecret } from '#main/app/secrets.ts'
import {
  getDatabase,
  readDatabaseLifecycle,
  withDatabaseLease,
  type StoreDatabase,
} from '#main/db/connection.ts'
import { perDatabase } from '#main/db/executor.ts'
import { providers, secretDeletionTasks } from '#main/db/schema.ts'
import type { ProviderRow } from '#main/store/normalizers/provider.ts'
import { withinKeychainWait } from './keychain-wait.ts'

/** In the order they were added. */
export function readProviderRows(db: StoreDatabase): ProviderRow[] {
  return db
    .select()
    .from(providers)
    .orderBy(sql`rowid`)
    .all()
}

/** Deletes the keychain entries that were retired but not yet deleted; once for each connection. */
export function recoverPendingSecretDeletions(): Promise<void> {
  return recoveryOf(getDatabase())
}

const recoveryOf = perDatabase((db) => withinKeychainWait(deleteQueuedSecrets(db)))

async function deleteQueuedSecrets(db: StoreDatabase): Promise<void> {
  const { generation } = readDatabaseLifecycle()
  for (const { secretRef } of db.select().from(secretDeletionTasks).all()) {
    try {
      await deleteStoredSecret(secretRef)
      await withDatabaseLease(
        () => db.delete(secretDeletionTasks).where(eq(secretDeletionTasks.secretRef, secretRef)).run(),
        generation,
      )
    } catch (error) {
      logError('secret_deletion.recovery_failed', error, { secretRef })
    }
  }
}
