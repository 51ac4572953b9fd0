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

  function start(direction: ReaderPageTurnDirection | 0, source: 'control' | 'view', data: object): void {
    count++
    const turnId = `${articleId}:${Date.now().toString(36)}:${count}`
    trace = { direction, source, turnId }
    startedAt = performance.now()
    record('start', data)
  }

  return {
    record,
    /** Must be called when the user turns the page. */
    startFromControl: (direction: ReaderPageTurnDirection, data: object) => start(direction, 'control', data),
    /** Must be called by the view for each page turn or jump. Does nothing if a trace is already open. */
    startFromView(data: object): void {
      if (!trace) start(0, 'view', data)
    },
    finish(phase: string, data?: object): void {
      record(phase, data)
      trace = null
    },
  }
}
