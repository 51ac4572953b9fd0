import { rendererPerformanceElapsedMs } from '#renderer/app/kit/timing.ts'
import type { ReaderPageTurnDirection } from '#renderer/common/reader-page-turn-keys.ts'
import { recordTimingWhenIdle } from '#renderer/sources/ebook/diagnostics.ts'

export type PageTurnTracer = ReturnType<typeof createPageTurnTracer>

/** Logs the phases of a page turn or jump, from the request until the highlights of the new page are drawn. */
export function createPageTurnTracer(articleId: string) {
  let count = 0
  let trace: { direction: ReaderPageTurnDirection | 0; source: string; turnId: string } | null = null
  let startedAt = 0

  function record(phase: string, data: object = {}): void {
    if (!trace) return
    const elapsedMs = rendererPerformanceElapsedMs(startedAt)
    recordTimingWhenIdle('ebook_page_turn', { articleId, ...trace, elapsedMs, phase, ...data })
  }

  return {
    record,
    /**
     * Called with a direction when the user turns the page, and by the view with 0 for each page turn or jump. If a
     * trace is already open, the view's call is ignored.
     */
    open(direction: ReaderPageTurnDirection | 0, data: object): void {
      if (trace && !direction) return
      const turnId = `${articleId}:${Date.now().toString(36)}:${++count}`
      trace = { direction, source: direction ? 'control' : 'view', turnId }
      startedAt = performance.now()
      record('start', data)
    },
    finish(phase: string, data?: object): void {
      record(phase, data)
      trace = null
    },
  }
}
