import type {
  Judged,
  ReadingLibraryAnswerResult,
  ReadingLibraryContext,
  ReadingLibrarySearchRequest,
  ReadingLibrarySearchResult,
  ReadingMemoryRequestRef,
  ReadingRelationsRequest,
  ReadingRelationsResult,
  ReadingReviewCancelRequest,
  ReadingReviewComparisonRef,
  ReadingReviewComparisonResult,
  ReadingReviewEvidenceRequest,
  ReadingReviewHistoryPage,
  ReadingReviewHistoryRequest,
  ReadingReviewQueueResult,
  ReadingReviewRevealRequest,
  ReadingReviewRevealResult,
  ReadingReviewSession,
  ReadingReviewStartRequest,
  ReadingReviewSubmitRequest,
  ReadingReviewSubmitResult,
} from '#shared/reading-memory-requests.ts'
import type { ReadingMemoryScope } from '#shared/reading-memory-search.ts'
import type { ReportedUsageKey } from '#shared/reading-memory-usage.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface ReadingMemoryChannels {
  'reading-memory:record-usage': (key: ReportedUsageKey) => void
  'reading-memory:confirm-privacy': () => void
  'reading-memory:relations:search': (request: ReadingRelationsRequest) => ReadingRelationsResult
  'reading-memory:relations:judge': (request: ReadingMemoryRequestRef) => Judged<ReadingRelationsResult>
  'reading-memory:relations:cancel': (request: ReadingMemoryRequestRef) => void
  'reading-memory:library:context': (request: { scope: ReadingMemoryScope }) => ReadingLibraryContext
  'reading-memory:library:search': (request: ReadingLibrarySearchRequest) => ReadingLibrarySearchResult
  'reading-memory:library:answer': (request: ReadingMemoryRequestRef) => ReadingLibraryAnswerResult
  'reading-memory:library:cancel': (request: ReadingMemoryRequestRef) => void
  'reading-memory:review:queue': () => ReadingReviewQueueResult
  'reading-memory:review:start': (request: ReadingReviewStartRequest) => ReadingReviewSession
  'reading-memory:review:reveal': (request: ReadingReviewRevealRequest) => ReadingReviewRevealResult
  'reading-memory:review:history': (request: ReadingReviewHistoryRequest) => ReadingReviewHistoryPage
  'reading-memory:review:submit': (request: ReadingReviewSubmitRequest) => ReadingReviewSubmitResult
  'reading-memory:review:cancel': (request: ReadingReviewCancelRequest) => void
  'reading-memory:review:search-evidence': (
    request: ReadingReviewEvidenceRequest,
  ) => ReadingReviewComparisonResult
  'reading-memory:review:compare-evidence': (
    request: ReadingReviewComparisonRef,
  ) => Judged<ReadingReviewComparisonResult>
}

// Each step takes a lease of its own, so that a restore never waits for a search or a provider.
const withArgs = { roles: mainOnly, databaseIndependent: true, validation: 'schema' } as const
const withoutArgs = { ...withArgs, validation: noArgs }

export const readingMemoryIpcInvokeDescriptors = {
  'reading-memory:record-usage': { ...withArgs, route: ['readingMemory', 'recordUsage'] },
  'reading-memory:confirm-privacy': { ...withoutArgs, route: ['readingMemory', 'confirmPrivacy'] },
  'reading-memory:relations:search': { ...withArgs, route: ['readingMemory', 'relations', 'search'] },
  'reading-memory:relations:judge': { ...withArgs, route: ['readingMemory', 'relations', 'judge'] },
  'reading-memory:relations:cancel': { ...withArgs, route: ['readingMemory', 'relations', 'cancel'] },
  'reading-memory:library:context': { ...withArgs, route: ['readingMemory', 'library', 'context'] },
  'reading-memory:library:search': { ...withArgs, route: ['readingMemory', 'library', 'search'] },
  'reading-memory:library:answer': { ...withArgs, route: ['readingMemory', 'library', 'answer'] },
  'reading-memory:library:cancel': { ...withArgs, route: ['readingMemory', 'library', 'cancel'] },
  'reading-memory:review:queue': { ...withoutArgs, route: ['readingMemory', 'review', 'queue'] },
  'reading-memory:review:start': { ...withArgs, route: ['readingMemory', 'review', 'start'] },
  'reading-memory:review:reveal': { ...withArgs, route: ['readingMemory', 'review', 'reveal'] },
  'reading-memory:review:history': { ...withArgs, route: ['readingMemory', 'review', 'history'] },
  'reading-memory:review:submit': { ...withArgs, route: ['readingMemory', 'review', 'submit'] },
  'reading-memory:review:cancel': { ...withArgs, route: ['readingMemory', 'review', 'cancel'] },
  'reading-memory:review:search-evidence': {
    ...withArgs,
    route: ['readingMemory', 'review', 'searchEvidence'],
  },
  'reading-memory:review:compare-evidence': {
    ...withArgs,
    route: ['readingMemory', 'review', 'compareEvidence'],
  },
} as const satisfies Descriptors<ReadingMemoryChannels>
