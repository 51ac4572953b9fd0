import { logError, logInfo } from '#main/app/logger.ts'
import { elapsedMs } from '#main/app/timing.ts'
import type { WeReadBookDetail } from '#shared/sources/weread.ts'
import { fetchBookDetail } from './client.ts'
import { isWeReadOutage, isWeReadBlock } from './errors.ts'
import type { Gateway } from './gateway.ts'
import type { Notebook } from './weread-gateway-format.ts'

export interface MissedBook {
  notebook: Notebook
  error: unknown
}

type Outcome = WeReadBookDetail | MissedBook

const BOOKS_AT_ONCE = 3
/** So many in a row, each tried several times, and the service is taken to be down. */
const OUTAGES_IN_A_ROW = 2 * BOOKS_AT_ONCE

/** The details of all books that can be had, and the others with their failures, both in the order of the list. */
export async function loadBooks(
  gateway: Gateway,
  notebooks: readonly Notebook[],
  signal?: AbortSignal,
  onDone?: (count: number) => void,
): Promise<{ details: WeReadBookDetail[]; missed: MissedBook[] }> {
  const outcomes: Outcome[] = []
  const waiting = notebooks.entries()
  let done = 0
  let outages = 0
  let gaveUp: { error: unknown } | undefined

  async function load(notebook: Notebook): Promise<Outcome> {
    if (gaveUp) return { notebook, ...gaveUp }
    const startedAt = performance.now()
    const { bookId, title } = notebook
    const facts = () => ({ bookId, title, stage: 'book_detail', durationMs: elapsedMs(startedAt) })
    try {
      const detail = await fetchBookDetail(gateway, notebook)
      logInfo('weread.sync.book_detail_loaded', facts())
      outages = 0
      return detail
    } catch (error) {
      signal?.throwIfAborted()
      logError('weread.sync.book_detail_failed', error, facts())
      outages = isWeReadOutage(error) ? outages + 1 : 0
      if (isWeReadBlock(error) || outages === OUTAGES_IN_A_ROW) gaveUp = { error }
      return { notebook, error }
    }
  }

  async function work(): Promise<void> {
    for (const [position, notebook] of waiting) {
      outcomes[position] = await load(notebook)
      onDone?.(++done)
    }
  }

  onDone?.(0)
  await Promise.all(Array.from({ length: BOOKS_AT_ONCE }, work))
  return {
    details: outcomes.filter((outcome) => 'book' in outcome),
    missed: outcomes.filter((outcome) => 'error' in outcome),
  }
}
