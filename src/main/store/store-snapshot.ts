import { ensurePresetAgents } from './agents/agent-repository.ts'
import { recoverArticleSourceCleanups } from './source-files/source-cleanup.ts'
import {
  readCollectionMemberRows,
  readCollectionRows,
  readLibraryPinRows,
} from './library/collection-repository.ts'
import { getDatabase, type StoreDatabase } from '#main/db/connection.ts'
import { ensureDefaultStoreRows } from '#main/db/default-rows.ts'
import { createReadCache } from '#main/db/read-cache.ts'
import { readProviderRows } from './agents/provider-repository.ts'
import { recoverPendingSecretDeletions } from './agents/secret-deletions.ts'
import type { DesktopStore } from '#shared/library.ts'
import { encodeListAhead } from '#shell/encode-ahead.ts'
import { backfillAnnotationMemoryOnce } from './articles/annotation-memory.ts'
import { rowToAgent } from './normalizers/agent.ts'
import { rowToProvider } from './normalizers/provider.ts'
import { migrateProviderApiKeys } from './provider-key-migration.ts'
import { measureStoreRead, measureStoreReadAsync, type StoreReadProfile } from '#main/db/read-profile.ts'
import { readSettings, readUserProfile } from './settings-repository.ts'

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

/** The snapshot with the summary of every item, ready to be sent. The caller holds a lease. */
export async function readStore(): Promise<DesktopStore> {
  // Loaded here, so that the start-up does without the article repositories.
  const [{ readAllArticleSummaries }] = await Promise.all([import('./articles/all-summaries.ts'), recover()])
  const articles = await readAllArticleSummaries()
  // Before the settings are read: a lock meanwhile must show in them.
  await encodeListAhead(articles)
  return { ...readShellRows(getDatabase()), articles }
}

/** Opens the database and finishes what an earlier run left undone. */
async function recover(profile?: StoreReadProfile): Promise<void> {
  const db = measureStoreRead(profile, 'get_database', getDatabase)
  await Promise.all([
    measureStoreReadAsync(profile, 'recover_secret_deletions', recoverPendingSecretDeletions),
    measureStoreReadAsync(profile, 'recover_article_source_cleanup', recoverArticleSourceCleanups),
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
  backfillAnnotationMemoryOnce(db, profile)
  return { user, settings, providers, agents, articles: [], collections, collectionMembers, pins }
}
