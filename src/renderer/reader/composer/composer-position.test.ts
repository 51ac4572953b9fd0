import { expect, it } from 'vitest'
import { composerPosition } from './composer-position.ts'

it.each([
  ['below its point', { x: 100, y: 200 }, 0, 800, { left: 100, top: 210, placement: 'below' }],
  ['above it near the bottom', { x: 0, y: 1600 }, 1000, 1800, { left: 12, top: 1358, placement: 'above' }],
  ['inside a low window', { x: 800, y: 100 }, 0, 300, { left: 528, top: 56, placement: 'below' }],
])('opens %s', (_, point, top, bottom, expected) => {
  expect(composerPosition(point, { width: 360, height: 232 }, { top, bottom, width: 900 })).toEqual(expected)
})
