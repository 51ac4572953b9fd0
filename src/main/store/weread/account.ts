import { eq } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/handle.ts'
import { wereadAccounts } from '#main/db/schema.ts'
import { definedFields } from '#shared/defined-fields.ts'
import { memberOf } from '#shared/runtime-guards.ts'
import { WEREAD_OPEN_METHODS, WEREAD_SYNC_MODES, type WeReadSettings } from '#shared/sources/weread.ts'

export interface WeReadAccount extends Omit<WeReadSettings, 'configured'> {
  /** Names the keychain's entry; every saved key gets a new one. */
  apiKeyRef?: string
}

type AccountChange = Omit<typeof wereadAccounts.$inferInsert, 'id' | 'updatedAt'>

export const WEREAD_ACCOUNT_ID = 'default'

export function readAccount(db: StoreDatabase): WeReadAccount {
  const row = db.select().from(wereadAccounts).where(eq(wereadAccounts.id, WEREAD_ACCOUNT_ID)).get()
  return definedFields<WeReadAccount>({
    apiKeyRef: row?.apiKeyRef || undefined,
    openMethod: memberOf(WEREAD_OPEN_METHODS, row?.openMethod) ?? 'deeplink',
    syncMode: memberOf(WEREAD_SYNC_MODES, row?.syncMode) ?? 'manual',
    status: memberOf(['connected', 'error'] as const, row?.status) ?? 'idle',
    lastSyncAt: row?.lastSyncAt || undefined,
    lastTestAt: row?.lastTestAt || undefined,
    message: row?.message || undefined,
  })
}

/** An undefined field keeps its value; null clears it. */
export function changeAccount(db: StoreDatabase, change: AccountChange): void {
  const set = { ...change, updatedAt: new Date().toISOString() }
  db.insert(wereadAccounts)
    .values({ id: WEREAD_ACCOUNT_ID, ...set })
    .onConflictDoUpdate({ target: wereadAccounts.id, set })
    .run()
}
