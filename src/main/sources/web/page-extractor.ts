import { SourceImportError } from '#ipc/article-import-boundary.ts'
import { createTaskWorker } from '#main/app/task-worker.ts'
import type { ExtractedPage, PageSource } from './extract/extract-page.ts'

export interface PageExtractor {
  warmUp(): void
  extract(source: PageSource, signal: AbortSignal): Promise<ExtractedPage>
}

const WORKER_URL = new URL('./extract/extract-worker.ts', import.meta.url)

/** Finds the articles of pages in a worker: a page can keep a parser busy for as long as it likes. */
export function createPageExtractor({ timeoutMs = 60_000, workerUrl = WORKER_URL } = {}): PageExtractor {
  const worker = createTaskWorker<PageSource, ExtractedPage | null>({
    url: workerUrl,
    timeoutMs,
    // A page nested thousands deep then fails at once, not when its time is up.
    stackSizeMb: 1,
    timedOut: () => new SourceImportError('ARTICLE_IMPORT_TIMEOUT'),
    exited: (_code, cause) =>
      new SourceImportError(cause ? 'ARTICLE_IMPORT_PARSE_FAILED' : 'ARTICLE_IMPORT_WORKER_EXITED', {
        cause,
      }),
  })
  return {
    warmUp: () => worker.warmUp(),
    async extract(source, signal) {
      const page = await worker.run(source, { signal })
      if (!page) throw new SourceImportError('ARTICLE_IMPORT_INVALID_TASK')
      return page
    },
  }
}
