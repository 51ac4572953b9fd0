import sharp from 'sharp'
import { expect, it } from 'vitest'
import { picturePixelCount } from './picture-size.ts'

it.each([
  ['png', 3, {}],
  ['gif', 3, {}],
  ['jpeg', 3, { progressive: true }],
  ['webp', 3, {}],
  ['webp', 3, { lossless: true }],
  ['webp', 4, {}],
  ['avif', 3, { effort: 0 }],
] as const)('counts the pixels of a %s file with %i channels %j', async (format, channels, options) => {
  const picture = sharp({ create: { width: 300, height: 70, channels, background: '#0008' } })
  const bytes = await picture.toFormat(format, options).toBuffer()
  expect(picturePixelCount(bytes)).toBe(21_000)
  expect(picturePixelCount(bytes.subarray(0, 9))).toBe(0)
})
