import { drawPagePixels } from '#core/pdf/page-pixels.ts'
import { memory, withMemory } from '#core/pdf/pdfium-memory.ts'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { startPdfium } from '#main/pdf/pdf-engine.ts'

/** The times that PDFium needs with nothing around it: from its start to the first picture, then for all text. */
export async function timePdfiumAlone(bytes: Uint8Array, pixels: { width: number; height: number }) {
  const startedAt = performance.now()
  const pdfium = await startPdfium(pdfiumWasmPath())
  return withMemory(pdfium, bytes.length, (address) => {
    memory(pdfium).set(bytes, address)
    const file = pdfium.FPDF_LoadMemDocument(address, bytes.length, '')
    drawPagePixels(pdfium, pdfium.FPDF_LoadPage(file, 0), pixels)
    const drawnAt = performance.now()

    for (let pageIndex = 0; pageIndex < pdfium.FPDF_GetPageCount(file); pageIndex++) {
      const page = pdfium.FPDF_LoadPage(file, pageIndex)
      const text = pdfium.FPDFText_LoadPage(page)
      const count = pdfium.FPDFText_CountChars(text)
      withMemory(pdfium, 2 * count + 2, (units) => pdfium.FPDFText_GetText(text, 0, count, units))
      pdfium.FPDFText_ClosePage(text)
      pdfium.FPDF_ClosePage(page)
    }
    return { firstPage: drawnAt - startedAt, allText: performance.now() - drawnAt }
  })
}
