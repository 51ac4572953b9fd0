import { withDatabaseLease } from '#main/db/connection.ts'
import { searchReadingEvidence } from '#main/store/reading-memory/evidence-search.ts'
import { readReadingEvidenceProjectionStatus } from '#main/store/reading-memory/projection-status.ts'
import type { ReadingMemorySemanticStatus } from '#shared/reading-memory-search.ts'
import type { RuntimePorts } from './ports.ts'

const semantic: ReadingMemorySemanticStatus = {
  state: 'not_installed',
  modelVersion: 'reading-memory-embedding-v1',
  queryModelVersion: null,
  coverage: { indexedEntryCount: 0, eligibleEntryCount: 0 },
  indexingPaused: false,
}

/** The index as it is without a local model. */
export const keywordOnly: RuntimePorts = {
  semanticIndex: {
    search: (input) =>
      withDatabaseLease(async () => ({ ...(await searchReadingEvidence(input)), semantic, mode: 'keyword' })),
    getStatus: (scope) =>
      withDatabaseLease(async () => ({
        projection: await readReadingEvidenceProjectionStatus(scope),
        semantic,
      })),
  },
  readReviewVectorWindow: () => ({ candidateVectors: [], recentEvidence: [] }),
}
