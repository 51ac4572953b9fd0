import { eq } from 'drizzle-orm'
import { logError } from '#main/app/logger.ts'
import { deleteStoredSecret } from '#main/app/secrets.ts'
import { getDatabase, withDatabaseLease, type StoreDatabase } from '#main/db/connection.ts'
import { perDatabase } from '#main/db/executor.ts'
import { secretDeletionTasks } from '#main/db/schema.ts'
import { withinKeychainWait } from './keychain-wait.ts'

/** Entries that are queued only in case the process dies before their owner's row names them. */
export const secretsBeingWritten = new Set<string>()

export function queueSecretDeletion(db: StoreDatabase, secretRef: string): void {
  const createdAt = new Date().toISOString()
  db.insert(secretDeletionTasks).values({ secretRef, createdAt }).onConflictDoNothing().run()
}

export function cancelSecretDeletion(db: StoreDatabase, secretRef: string): void {
  db.delete(secretDeletionTasks).where(eq(secretDeletionTasks.secretRef, secretRef)).run()
}

/** Deletes the keychain entry, then its task. */
export async function completeSecretDeletion(secretRef: string): Promise<void> {
  await deleteStoredSecret(secretRef)
  await withDatabaseLease(() => cancelSecretDeletion(getDatabase(), secretRef))
}

/** Deletes the keychain entries that were retired but not yet deleted; once for each connection. */
export function recoverPendingSecretDeletions(): Promise<void> {
  return recoveryOf(getDatabase())
}

const recoveryOf = perDatabase((db) => withinKeychainWait(deleteQueuedSecrets(db)))

async function deleteQueuedSecrets(db: StoreDatabase): Promise<void> {
  const tasks = db.select().from(secretDeletionTasks).all()
  for (const { secretRef } of tasks.filter((task) => !secretsBeingWritten.has(task.secretRef))) {
    await completeSecretDeletion(secretRef).catch((error: unknown) =>
      logError('secret_deletion.recovery_failed', error, { secretRef }),
    )
  }
}
