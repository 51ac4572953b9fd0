import { expect, it } from 'vitest'
import { strayCharacters } from './spelled-clusters.ts'

/** Each part is drawn from one place, as wide as its glyph; a blank in brackets is guessed. */
function read(parts: [text: string, x: number, right?: number][]): string {
  const printed = parts.map(([text]) => text.replace('[ ]', ' ')).join('')
  let index = 0
  const characters = parts.flatMap(([text, x, right = x + 8]) => {
    if (text === '[ ]') return (index++, [])
    const width = (right - x) / text.length
    return Array.from(text, (sign, at) => {
      const left = x + at * width
      return { index: index++, text: sign, x, left, right: left + width, y: 100, fontSize: 12 }
    })
  })
  const stray = strayCharacters(characters, printed)
  return Array.from(printed, (sign, at) => (stray.has(at) ? '' : sign)).join('')
}

it.each<[string, Parameters<typeof read>[0], string]>([
  [
    'a blank amid a word',
    [
      ['पा', 0],
      ['[ ]', 8],
      ['ठ', 12],
      ['क', 20],
      [' ', 28],
      ['ह', 31],
    ],
    'पाठक ह',
  ],
  [
    'a syllable that is repeated after the next letter',
    [
      ['ตั้', 0, 6],
      ['ง', 8],
      ['ตั้', 3, 8],
      ['[ ]', 8],
      ['คำ', 16],
      [' ', 24],
    ],
    'ตั้งคำ ',
  ],
  [
    'not the blank of a wide gap',
    [
      ['पा', 0],
      ['[ ]', 8],
      ['ठ', 40],
      [' ', 48],
    ],
    'पा ठ ',
  ],
  [
    'not the blanks of a file that draws none',
    [
      ['पा', 0],
      ['[ ]', 8],
      ['ठ', 12],
    ],
    'पा ठ',
  ],
  [
    'not a syllable that is written twice',
    [
      ['ตั้', 0],
      ['ตั้', 8],
      [' ', 16],
    ],
    'ตั้ตั้ ',
  ],
])('leaves out %s', (_, parts, text) => {
  expect(read(parts)).toBe(text)
})
