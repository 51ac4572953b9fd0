import type { ReadableDatabase, WritableDatabase } from './handle.ts'
import { hasTable } from './migrate.ts'
import { insertRow, updateRow, type WrittenRow } from './rows.ts'
import type { SqliteConnection } from './sqlite.ts'

/** Where questions and keys go, and which entries of the keychain they are. It belongs to one machine. */
export interface Accounts {
  providers: WrittenRow[]
  weRead: WrittenRow[]
  chatGpt: WrittenRow[]
  /** Which provider has which task. */
  routes: WrittenRow
}

const disconnect = {
  providers: `update providers set api_key = '', api_key_ref = null`,
  weread_accounts: 'update weread_accounts set api_key_ref = null',
  chatgpt_oauth_accounts: 'delete from chatgpt_oauth_accounts',
}

const selectRoutes = `select default_provider_id, reading_assistant_provider_id, review_assistant_provider_id,
  bilingual_translation_provider_id from app_settings`

/** Leaves the library without any key. An older one may lack some of these tables. */
export function disconnectAccounts(connection: SqliteConnection): void {
  for (const [table, statement] of Object.entries(disconnect))
    if (hasTable(connection, table)) connection.exec(statement)
}

export function readAccounts(db: ReadableDatabase): Accounts {
  return {
    providers: db.all('select id, type, preset_id, base_url, api_key, api_key_ref from providers'),
    weRead: db.all('select id, api_key_ref from weread_accounts'),
    chatGpt: db.all('select * from chatgpt_oauth_accounts'),
    routes: db.get(selectRoutes) ?? {},
  }
}

/** Connects a library without accounts. What it does not know stays away. */
export function connectAccounts(
  db: WritableDatabase,
  { providers, weRead, chatGpt, routes }: Accounts,
): void {
  for (const { id, ...row } of providers) updateRow(db, 'providers', String(id), row)
  for (const { id, ...row } of weRead) updateRow(db, 'weread_accounts', String(id), row)
  for (const row of chatGpt) insertRow(db, 'chatgpt_oauth_accounts', row)
  // An account of ChatGPT goes to the official address, whatever its provider says.
  const connected = providers.filter(
    (row) => row['api_key_ref'] || row['api_key'] || row['preset_id'] === 'chatgpt',
  )
  keepRoutes(db, routes, new Set(connected.map(({ id }) => id)))
}

/**
 * A task that a backup gives to a provider without an account here stays where it was, if that one is still there: its
 * address may be a stranger's, and would ask for the key.
 */
function keepRoutes(db: WritableDatabase, before: WrittenRow, connected: ReadonlySet<unknown>): void {
  const present = new Set(db.values('select id from providers')).intersection(connected)
  if (!present.has(before['default_provider_id'])) return
  for (const [task, provider] of Object.entries(db.get<WrittenRow>(selectRoutes) ?? {}))
    if (provider && !present.has(provider))
      db.run(`update app_settings set ${task} = ?`, present.has(before[task]) ? before[task] : null)
}
