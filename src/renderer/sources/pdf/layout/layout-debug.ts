const DEBUG_KEY = 'varelith:pdf-layout-debug'

function pdfLayoutDebugEnabled(): boolean {
  try {
    return Reflect.get(window, 'varelithPdfLayoutDebug') === true || localStorage.getItem(DEBUG_KEY) === '1'
  } catch {
    return false
  }
}

export function debugPdfLayout(event: string, details: Record<string, unknown>): void {
  if (pdfLayoutDebugEnabled()) console.info(`[varelith:pdf-layout] ${event}`, details)
}
