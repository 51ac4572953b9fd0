import { recordRendererPerformanceTiming, rendererPerformanceElapsedMs } from '#renderer/app/kit/timing.ts'

/** Writes the steps of opening one file to the log, each with the time since its reader appeared. */
export interface PdfOpenTrace {
  articleId: string
  record: (phase: string, data?: Record<string, unknown>) => void
}

export function pdfOpenTrace(articleId: string): PdfOpenTrace {
  const startedAt = performance.now()
  return {
    articleId,
    record(phase, data) {
      const elapsedMs = rendererPerformanceElapsedMs(startedAt)
      recordRendererPerformanceTiming('pdf.open', { articleId, elapsedMs, phase, ...data })
    },
  }
}
