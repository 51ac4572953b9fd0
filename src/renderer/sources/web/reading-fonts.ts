import { addRareFaces } from '#renderer/app/styles/interface-fonts.ts'

const usualFonts = [
  '400 1em "Source Serif 4"',
  '600 1em "Source Serif 4"',
  'italic 1em "Source Serif 4"',
  '400 1em "JetBrains Mono"',
  '600 1em "JetBrains Mono"',
]

/** A font that arrives after the article, even one for a menu, has all of the article laid out again. */
export async function loadReadingFonts(): Promise<void> {
  await Promise.allSettled([addRareFaces(), ...usualFonts.map((font) => document.fonts.load(font))])
}
