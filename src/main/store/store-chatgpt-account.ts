// The one ChatGPT account. Reads are single statements and need no lease; each write takes its own.
import { randomUUID } from 'node:crypto'
import { eq } from 'drizzle-orm'
import { chatgptOAuthCredentialRef } from '#main/app/secrets.ts'
import { getDatabase, withDatabaseLease } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { chatgptOauthAccounts } from '#main/db/schema.ts'
import { queueSecretDeletion } from './agents/secret-deletions.ts'
import { swapCredential } from './credential-swap.ts'

export type ChatGptAccountRow = typeof chatgptOauthAccounts.$inferSelect

export interface ChatGptAccountChange extends Partial<Omit<ChatGptAccountRow, 'id' | 'hostId'>> {
  /** A keychain entry whose deletion is queued together with the change. */
  retiredRef?: string | null
}

/** Decides in the same turn as the write, so that the row and the connection cannot change in between. */
type Decide = (row: ChatGptAccountRow) => ChatGptAccountChange | undefined

const ACCOUNT_ID = 'default'
const isTheAccount = eq(chatgptOauthAccounts.id, ACCOUNT_ID)

export function readChatGptAccountRow(): ChatGptAccountRow | undefined {
  return getDatabase().select().from(chatgptOauthAccounts).where(isTheAccount).get()
}

export function ensureAccountRow(): Promise<ChatGptAccountRow> {
  return withDatabaseLease(() => readChatGptAccountRow() ?? insertAccountRow())
}

/** Whether there was a row and something to write. */
export function changeChatGptAccount(decide: Decide): Promise<boolean> {
  return withDatabaseLease(() => {
    const row = readChatGptAccountRow()
    const change = row && decide(row)
    if (change) applyChange(change)
    return change !== undefined
  })
}

/** Puts a token set into a new keychain entry and retires the one before. When `decide` throws, nothing stays. */
export function storeChatGptConnection(credentialsJson: string, decide: Decide): Promise<void> {
  return swapCredential({
    owner: 'chatgpt',
    ownerId: ACCOUNT_ID,
    defaultRef: chatgptOAuthCredentialRef(),
    newRef: chatgptOAuthCredentialRef(`${ACCOUNT_ID}:${randomUUID()}`),
    secret: credentialsJson,
    readRef: () => readChatGptAccountRow()?.credentialRef,
    write: (_db, credentialRef) =>
      applyChange({ ...decide(readChatGptAccountRow() ?? insertAccountRow()), credentialRef }),
  })
}

function insertAccountRow(): ChatGptAccountRow {
  return getDatabase()
    .insert(chatgptOauthAccounts)
    .values({ id: ACCOUNT_ID, hostId: `urn:uuid:${randomUUID()}`, updatedAt: new Date().toISOString() })
    .returning()
    .get()
}

function applyChange({ retiredRef, ...fields }: ChatGptAccountChange): void {
  const db = getDatabase()
  executorOf(db).transaction(() => {
    if (retiredRef) queueSecretDeletion(db, retiredRef)
    db.update(chatgptOauthAccounts)
      .set({ updatedAt: new Date().toISOString(), ...fields })
      .where(isTheAccount)
      .run()
  })
}
