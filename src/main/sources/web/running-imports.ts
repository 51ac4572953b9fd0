import { SourceImportError } from '#ipc/article-import-boundary.ts'

const running = new Map<string, AbortController>()

/** Aborts the import that runs under this request id; false when none does. */
export function cancelArticleImport(requestId: string): boolean {
  running.get(requestId)?.abort(new SourceImportError('ARTICLE_IMPORT_CANCELED'))
  return running.delete(requestId)
}

/** Runs work under a request id, in place of any that has it. Null when it was cancelled. */
export async function runCancelableImport<T>(
  requestId: string | undefined,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T | null> {
  const controller = new AbortController()
  const { signal } = controller
  if (requestId === undefined) return work(signal)
  cancelArticleImport(requestId)
  running.set(requestId, controller)
  try {
    const result = await work(signal)
    return signal.aborted ? null : result
  } catch (error) {
    if (signal.aborted) return null
    throw error
  } finally {
    // Otherwise the id is no longer this import's, and may be its successor's.
    if (!signal.aborted) running.delete(requestId)
  }
}
