// The caller of each of these holds a lease.
import { getDatabase, getSqliteExecutor } from '#main/db/connection.ts'
import type { SqliteExecutor } from '#main/db/executor.ts'
import type { DesktopStore } from '#shared/library.ts'
import { readProviderRows } from './agents/provider-repository.ts'
import { rowToProvider } from './normalizers/provider.ts'
import * as search from './reading-memory/evidence-search.ts'
import * as evidence from './reading-memory/evidence-store.ts'
import * as scopes from './reading-memory/library-scope.ts'
import * as batch from './reading-memory/projection-batch.ts'
import * as assets from './reading-memory/review-assets.ts'
import * as reviews from './reading-memory/review-store.ts'
import * as vectors from './reading-memory/review-vectors.ts'
import { readSettings, upsertSettings } from './settings-repository.ts'

const onOpenConnection =
  <Args extends unknown[], Result>(operation: (executor: SqliteExecutor, ...args: Args) => Result) =>
  (...args: Args) =>
    operation(getSqliteExecutor(), ...args)

export const runReadingMemoryEvidenceProjectionBatch = onOpenConnection(
  batch.runReadingMemoryEvidenceProjectionBatch,
)
export const resetSomeReadingEvidence = onOpenConnection(evidence.resetSomeReadingEvidence)

export const materializeReadingEvidenceCandidates = onOpenConnection(
  search.materializeReadingEvidenceCandidates,
)
export const revalidateReadingMemoryEvidence = onOpenConnection(search.revalidateReadingMemoryEvidence)
export const readArticlesInScope = onOpenConnection(search.readArticlesInScope)

export const readReadingLibraryScopeIdentity = onOpenConnection(scopes.readReadingLibraryScopeIdentity)
export const { readReadingLibraryScopeCounts } = scopes

export const readReadingReviewAsset = onOpenConnection(assets.readReadingReviewAsset)
export const readReadingReviewAssets = onOpenConnection(assets.readReadingReviewAssets)
export const readReadingReviewAssetPage = onOpenConnection(assets.readReadingReviewAssetPage)
export const appendReadingReview = onOpenConnection(reviews.appendReadingReview)
export const readReadingReviewHistory = onOpenConnection(reviews.readReadingReviewHistory)
export const readReadingMemoryReviewVectorWindow = onOpenConnection(
  vectors.readReadingMemoryReviewVectorWindow,
)

export function readSettingsAndProviders(): Pick<DesktopStore, 'settings' | 'providers'> {
  const db = getDatabase()
  return { settings: readSettings(db), providers: readProviderRows(db).map(rowToProvider) }
}

export function saveRemoteConsent(): void {
  upsertSettings(getDatabase(), { readingMemoryRemoteConsent: true })
}
