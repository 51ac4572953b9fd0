import type { ReadingEvidence } from './reading-memory.ts'

export type ReadingMemoryScope =
  | { kind: 'library' }
  | { kind: 'collection'; collectionId: string }
  | { kind: 'sources'; sources: { kind: 'article'; id: string }[] }

export const libraryScope: ReadingMemoryScope = { kind: 'library' }

/** How many of a scope's annotations the search index contains in their latest version. */
export interface ReadingEvidenceProjectionStatus {
  state: 'available' | 'building' | 'stale' | 'not_built' | 'failed'
  coverage: { projectedAssetCount: number; eligibleAssetCount: number }
}

/** How much of a scope's evidence can be found by semantic search. */
export interface ReadingMemorySemanticStatus {
  /** `unsupported` where the local model cannot run. */
  state:
    | 'unsupported'
    | 'not_installed'
    | 'checking'
    | 'downloading'
    | 'failed'
    | 'rebuilding'
    | 'building'
    | 'available'
  modelVersion: string
  queryModelVersion: string | null
  coverage: { indexedEntryCount: number; eligibleEntryCount: number }
  indexingPaused: boolean
}

export interface ReadingMemoryIndexStatus {
  projection: ReadingEvidenceProjectionStatus
  semantic: ReadingMemorySemanticStatus
}

export interface ReadingEvidenceSearchResult extends ReadingMemoryIndexStatus {
  evidence: ReadingEvidence[]
  mode: 'keyword' | 'hybrid'
}
