import { getOptionalDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import type { ReadingJudgmentResult } from '#shared/reading-judgment.ts'
import type { ReadingMemoryProviderContext } from '#shared/reading-memory-requests.ts'
import type { ReadingEvidenceSearchResult } from '#shared/reading-memory-search.ts'
import type { ReportedUsageKey } from '#shared/reading-memory-usage.ts'

export function recordReadingMemoryUsage(key: ReportedUsageKey): void {
  void Promise.allSettled([getOptionalDesktopApi()?.readingMemory.recordUsage(key)])
}

export function recordReadingMemoryQuery(result: ReadingEvidenceSearchResult & ReadingMemoryProviderContext) {
  const { projectedAssetCount, eligibleAssetCount } = result.projection.coverage
  const { indexedEntryCount, eligibleEntryCount } = result.semantic.coverage
  const isPartial =
    projectedAssetCount < eligibleAssetCount ||
    (result.semantic.queryModelVersion !== null && indexedEntryCount < eligibleEntryCount)

  recordReadingMemoryUsage('query_completed')
  if (result.mode === 'keyword') recordReadingMemoryUsage('fallback_keyword')
  if (isPartial) recordReadingMemoryUsage('fallback_partial_index')
  if (!result.provider) recordReadingMemoryUsage('fallback_no_provider')
}

export function recordReadingMemoryJudgment(judgment: ReadingJudgmentResult): void {
  if (judgment.state === 'local' && judgment.reason === 'failed')
    recordReadingMemoryUsage('fallback_call_failure')
}
