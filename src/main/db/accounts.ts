import type { WritableDatabase } from './handle.ts'
import { hasTable } from './migrate.ts'
import { insertRow, updateRow, type WrittenRow } from './rows.ts'
import type { SqliteConnection } from './sqlite.ts'

/** Where questions and keys go, and which entries of the keychain they are. It belongs to one machine. */
export interface Accounts {
  providers: WrittenRow[]
  weRead: WrittenRow[]
  chatGpt: WrittenRow[]
}

const disconnect = {
  providers: `update providers set api_key = '', api_key_ref = null`,
  weread_accounts: 'update weread_accounts set api_key_ref = null',
  chatgpt_oauth_accounts: 'delete from chatgpt_oauth_accounts',
}

/** Leaves the library without any key. An older one may lack some of these tables. */
export function disconnectAccounts(connection: SqliteConnection): void {
  for (const [table, statement] of Object.entries(disconnect))
    if (hasTable(connection, table)) connection.exec(statement)
}

export function readAccounts(db: WritableDatabase): Accounts {
  return {
    providers: db.all('select id, type, preset_id, base_url, api_key, api_key_ref from providers'),
    weRead: db.all('select id, api_key_ref from weread_accounts'),
    chatGpt: db.all('select * from chatgpt_oauth_accounts'),
  }
}

/** Connects a library without accounts. What it does not know stays away. */
export function connectAccounts(db: WritableDatabase, { providers, weRead, chatGpt }: Accounts): void {
  for (const { id, ...row } of providers) updateRow(db, 'providers', String(id), row)
  for (const { id, ...row } of weRead) updateRow(db, 'weread_accounts', String(id), row)
  for (const row of chatGpt) insertRow(db, 'chatgpt_oauth_accounts', row)
}
