import { logError, logInfo } from '#main/app/logger.ts'
import { elapsedMs } from '#main/app/timing.ts'
import {
  readWeReadBook,
  readWeReadBookDetail,
  readWeReadState,
  saveWeReadSync,
} from '#main/store/store-weread.ts'
import { oneAtATime } from '#shared/queues.ts'
import type { WeReadBookDetail, WeReadState } from '#shared/sources/weread.ts'
import { gatewayFor, requireAccess, type ServiceOptions } from './access.ts'
import { fetchBookDetail, fetchNotebooks } from './client.ts'
import type { Notebook } from './weread-gateway-format.ts'

const BOOKS_AT_ONCE = 3

const inTurn = oneAtATime()
const hasNotes = ({ book }: WeReadBookDetail) => book.noteCount > 0

/** Loads everything first and writes once, so a sync that does not reach its end changes nothing. */
export function syncWeReadLibrary({
  reason,
  ...options
}: ServiceOptions & { reason: string }): Promise<WeReadState> {
  return inTurn(async () => {
    const startedAt = performance.now()
    const facts = (more?: object) => ({ reason, ...more, durationMs: elapsedMs(startedAt) })
    try {
      options.signal?.throwIfAborted()
      const access = await requireAccess()
      logInfo('weread.sync.start', { reason })
      const { items: notebooks, isWhole } = await fetchNotebooks(gatewayFor(access, options))
      logInfo('weread.sync.notebooks_loaded', facts({ bookCount: notebooks.length }))

      const details = (await fetchDetails(notebooks, access, options)).filter(hasNotes)
      // A book that a cut-off list lacks may well be on the pages not read.
      const remove = isWhole ? { except: notebooks.map(({ bookId }) => bookId) } : { only: [] }
      await saveWeReadSync({ details, remove, lastSyncAt: new Date().toISOString() }, access, options.signal)
      logInfo('weread.sync.complete', facts({ bookCount: notebooks.length, detailCount: details.length }))
      return await readWeReadState()
    } catch (error) {
      if (!options.signal?.aborted) logError('weread.sync.failed', error, facts())
      throw error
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
    const details = (await fetchDetails([known], access, options)).filter(hasNotes)
    await saveWeReadSync(
      { details, remove: { only: details.length > 0 ? [] : [bookId] } },
      access,
      options.signal,
    )
    return readWeReadBookDetail(bookId)
  })
}

/** The first book that fails stops the others. */
async function fetchDetails(notebooks: Notebook[], access: { apiKey: string }, options: ServiceOptions) {
  const failed = new AbortController()
  const signal = AbortSignal.any([failed.signal, ...(options.signal ? [options.signal] : [])])
  const gateway = gatewayFor(access, { ...options, signal })
  const waiting = notebooks.entries()
  const details: WeReadBookDetail[] = []

  async function work(): Promise<void> {
    for (const [position, notebook] of waiting) {
      const startedAt = performance.now()
      const { bookId, title } = notebook
      const facts = () => ({ bookId, title, stage: 'book_detail', durationMs: elapsedMs(startedAt) })
      try {
        details[position] = await fetchBookDetail(gateway, notebook)
        logInfo('weread.sync.book_detail_loaded', facts())
      } catch (error) {
        if (!signal.aborted) logError('weread.sync.book_detail_failed', error, facts())
        return failed.abort(error)
      }
    }
  }

  await Promise.all(Array.from({ length: BOOKS_AT_ONCE }, work))
  signal.throwIfAborted()
  return details
}
