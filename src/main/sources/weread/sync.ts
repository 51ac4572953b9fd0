import { logError, logInfo } from '#main/app/logger.ts'
import { elapsedMs } from '#main/app/timing.ts'
import {
  readWeReadBook,
  readWeReadBookDetail,
  readWeReadState,
  saveWeReadSync,
} from '#main/store/store-weread.ts'
import { oneAtATime } from '#shared/queues.ts'
import { errorMessage } from '#shared/runtime-guards.ts'
import type { WeReadBookDetail, WeReadSyncProgress, WeReadSyncResult } from '#shared/sources/weread.ts'
import { gatewayFor, requireAccess, type ServiceOptions } from './access.ts'
import { fetchNotebooks } from './client.ts'
import { loadBooks, type MissedBook } from './load-books.ts'

export interface LibrarySyncOptions extends ServiceOptions {
  reason: string
  /** Null once the sync is over. */
  onProgress?: (progress: WeReadSyncProgress | null) => void
}

const inTurn = oneAtATime()
const hasNotes = ({ book }: WeReadBookDetail) => book.noteCount > 0

/** Loads all that it can and then writes once. Books that could not be loaded stay as they are. */
export function syncWeReadLibrary({
  reason,
  onProgress,
  ...options
}: LibrarySyncOptions): Promise<WeReadSyncResult> {
  return inTurn(async () => {
    const startedAt = performance.now()
    const facts = (more?: object) => ({ reason, ...more, durationMs: elapsedMs(startedAt) })
    try {
      options.signal?.throwIfAborted()
      const access = await requireAccess()
      logInfo('weread.sync.start', { reason })
      onProgress?.({ done: 0, total: 0 })
      const gateway = gatewayFor(access, options)
      const { items: notebooks, isWhole, failure } = await fetchNotebooks(gateway)
      const total = notebooks.length
      logInfo('weread.sync.notebooks_loaded', facts({ bookCount: total }))

      const { details, missed } = await loadBooks(gateway, notebooks, options.signal, (done) =>
        onProgress?.({ done, total }),
      )
      const [firstMissed] = missed
      if (firstMissed && details.length === 0) throw firstMissed.error
      const emptied = details.filter((detail) => !hasNotes(detail)).map(({ book }) => book.bookId)
      const listed = new Set(notebooks.map(({ bookId }) => bookId))
      await saveWeReadSync(
        {
          details: details.filter(hasNotes),
          // A book that a cut-off list lacks may well be on the pages not read.
          remove: isWhole ? { except: [...listed.difference(new Set(emptied))] } : { only: emptied },
          lastSyncAt: new Date().toISOString(),
        },
        access,
        options.signal,
      )
      const counts = { bookCount: total, detailCount: details.length, missedCount: missed.length }
      logInfo('weread.sync.complete', facts(counts))
      return {
        ...(await readWeReadState()),
        ...(firstMissed && { missed: describeMissed(missed, firstMissed) }),
        ...(failure !== undefined && { unlisted: errorMessage(failure) }),
      }
    } catch (error) {
      if (!options.signal?.aborted) logError('weread.sync.failed', error, facts())
      throw error
    } finally {
      onProgress?.(null)
    }
  })
}

/** Null when the book has no notes left: it then leaves the library. */
export async function syncWeReadBook(
  bookId: string,
  options: ServiceOptions = {},
): Promise<WeReadBookDetail | null> {
  const access = await requireAccess()
  return inTurn(async () => {
    const known = (await readWeReadBook(bookId)) ?? { bookId }
    const { details, missed } = await loadBooks(gatewayFor(access, options), [known], options.signal)
    if (missed[0]) throw missed[0].error
    const kept = details.filter(hasNotes)
    await saveWeReadSync(
      { details: kept, remove: { only: kept.length > 0 ? [] : [bookId] } },
      access,
      options.signal,
    )
    return readWeReadBookDetail(bookId)
  })
}

function describeMissed(missed: MissedBook[], { notebook, error }: MissedBook): WeReadSyncResult['missed'] {
  return { count: missed.length, firstTitle: notebook.title ?? '', reason: errorMessage(error) }
}
