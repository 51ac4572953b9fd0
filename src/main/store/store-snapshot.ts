import { ensurePresetAgents } from '#main/agents/repository.ts'
import { elapsedMs } from '#main/app/timing.ts'
import {
  readCollectionMemberRows,
  readCollectionRows,
  readLibraryPinRows,
} from '#main/collections/collection-repository.ts'
import { getDatabase, type StoreDatabase } from '#main/db/connection.ts'
import { ensureDefaultStoreRows } from '#main/db/default-rows.ts'
import { createReadCache } from '#main/db/read-cache.ts'
import { readProviderRows, recoverPendingSecretDeletions } from '#main/providers/provider-repository.ts'
import type { DesktopStore } from '#shared/library.ts'
import { rowToAgent } from './normalizers/agent.ts'
import { rowToProvider } from './normalizers/provider.ts'
import { migrateProviderApiKeys } from './provider-key-migration.ts'
import { readSettings, readUserProfile } from './settings-repository.ts'

type StoreReadProfile = { name: string; durationMs: number; data?: Record<string, number> }[]

function measureStoreRead<T>(
  profile: StoreReadProfile | undefined,
  name: string,
  read: () => T,
  data?: Record<string, number>,
): T {
  const startedAt = performance.now()
  const result = read()
  profile?.push({ name, durationMs: elapsedMs(startedAt), data })
  return result
}

async function measureStoreReadAsync(
  profile: StoreReadProfile | undefined,
  name: string,
  read: () => Promise<void>,
): Promise<void> {
  const startedAt = performance.now()
  await read()
  profile?.push({ name, durationMs: elapsedMs(startedAt) })
}

const keptShellStore = createReadCache<DesktopStore>()

/** The snapshot without article summaries. */
export async function readShellStore(profile?: StoreReadProfile): Promise<DesktopStore> {
  await recover(profile)
  const db = getDatabase()
  return keptShellStore.set(db, readShellRows(db, profile))
}

export async function readShellStoreWithProfile(): Promise<{
  store: DesktopStore
  profile: StoreReadProfile
}> {
  const profile: StoreReadProfile = []
  return { store: await readShellStore(profile), profile }
}

/** The last snapshot itself while nothing has been written since: do not change it. */
export async function readShellStoreForIpc(): Promise<DesktopStore> {
  return keptShellStore.get(getDatabase()) ?? readShellStore()
}

/** Opens the database and finishes what an earlier run left undone. */
async function recover(profile?: StoreReadProfile): Promise<void> {
  const db = measureStoreRead(profile, 'get_database', getDatabase)
  await Promise.all([
    measureStoreReadAsync(profile, 'recover_secret_deletions', recoverPendingSecretDeletions),
    measureStoreReadAsync(profile, 'migrate_provider_api_keys', () => migrateProviderApiKeys(db)),
  ])
}

function readShellRows(db: StoreDatabase, profile?: StoreReadProfile): DesktopStore {
  const step = <T>(name: string, read: (db: StoreDatabase) => T) =>
    measureStoreRead(profile, name, () => read(db))

  ensureDefaultStoreRows(db)
  const user = step('read_user', readUserProfile)
  const settings = step('read_settings', readSettings)
  const providerRows = step('read_providers', readProviderRows)
  const agentRows = step('ensure_preset_agents', () => ensurePresetAgents(db, providerRows, settings))
  const collections = step('read_collections', readCollectionRows)
  const collectionMembers = step('read_collection_members', readCollectionMemberRows)
  const pins = step('read_library_pins', readLibraryPinRows)
  const { providers, agents } = measureStoreRead(
    profile,
    'normalize_store_rows',
    () => ({ providers: providerRows.map(rowToProvider), agents: agentRows.map(rowToAgent) }),
    {
      articleCount: 0,
      agentCount: agentRows.length,
      collectionCount: collections.length,
      pinCount: pins.length,
    },
  )
  return { user, settings, providers, agents, articles: [], collections, collectionMembers, pins }
}
