import { t } from '#renderer/app/texts/i18n.ts'

const faces = [
  { weight: 600, variable: '--font-ui' },
  { weight: 400, variable: '--font-ui' },
  { weight: 600, variable: '--font-reader-serif' },
]

/**
 * Starts unpacking the faces of the frame and the shelves side by side. Left to the layout, each would begin
 * only when its text is due, and a Chinese one keeps that text invisible for another 50 to 80 ms.
 */
export function loadInterfaceFonts(): void {
  const style = getComputedStyle(document.body)
  const sample = `Aa${t('startup.library')}`
  for (const { weight, variable } of faces)
    document.fonts.load(`${weight} 1em ${style.getPropertyValue(variable)}`, sample).catch(() => {})
}

/** The first paint goes without them, and so does no reader: later, they have a whole article laid out again. */
export async function addRareFaces(): Promise<void> {
  const { rareFaces } = await import('./rare-faces.ts')
  document.head.append(Object.assign(document.createElement('style'), { textContent: rareFaces }))
}
