import type { WrappedPdfiumModule } from '@embedpdf/pdfium'
import { memory, withMemory } from '#core/pdf/pdfium-memory.ts'

/** They take numbers alone. */
const CHARACTER_CALLS = [
  'FPDFText_GetCharBox',
  'FPDFText_GetCharOrigin',
  'FPDFText_GetFontSize',
  'FPDFText_GetLooseCharBox',
  'FPDFText_GetMatrix',
  'FPDFText_GetTextObject',
  'FPDFText_GetUnicode',
  'FPDFText_IsGenerated',
] as const

const SAMPLED = 9

/**
 * What is asked of each character, without the package's checks and conversions, which take ten times as long as the
 * answer. Yes is 1, and no 0.
 */
export function callDirectly(pdfium: WrappedPdfiumModule): void {
  for (const name of CHARACTER_CALLS) Reflect.set(pdfium, name, Reflect.get(pdfium.pdfium.wasmExports, name))
}

/** Room for what such a call writes, four numbers at most. A view of it is made anew only when the memory has moved. */
export interface Scratch {
  address: number
  floats: () => Float32Array
  doubles: () => Float64Array
}

export function withScratch<T>(pdfium: WrappedPdfiumModule, work: (scratch: Scratch) => T): T {
  return withMemory(pdfium, 32, (address) => {
    let floats: Float32Array = new Float32Array()
    let doubles: Float64Array = new Float64Array()
    return work({
      address,
      floats() {
        if (floats.length === 0) floats = new Float32Array(memory(pdfium).buffer, address, 4)
        return floats
      },
      doubles() {
        if (doubles.length === 0) doubles = new Float64Array(memory(pdfium).buffer, address, 4)
        return doubles
      },
    })
  })
}

/** The indexes of a few characters from all over a text that match `pattern`, which must be global. */
export function sampleOf(text: string, pattern: RegExp): number[] {
  const found = Array.from({ length: SAMPLED }, (_, at) => {
    pattern.lastIndex = Math.floor((at * text.length) / SAMPLED)
    return pattern.exec(text)?.index ?? []
  })
  return [...new Set(found.flat())]
}
