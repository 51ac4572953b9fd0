import { expect, it } from 'vitest'
import { advanceSpring, candidateCorner, type MovingPoint } from './dock-geometry.ts'

it.each([
  [{ x: 520, y: 280 }, 'bottom-left'],
  [{ x: 525, y: 280 }, 'bottom-right'],
  [{ x: 520, y: 275 }, 'top-left'],
])('keeps its sides near the middle: %j', (anchor, corner) => {
  expect(candidateCorner('bottom-left', anchor, { x: 1000, y: 600 })).toBe(corner)
})

it.each([31, 54])('comes to rest within a second of slow frames, at stiffness %d', (frequency) => {
  let point: MovingPoint = { x: 1500, y: 900, vx: 4000, vy: 0 }
  for (let frame = 0; frame < 30; frame++) point = advanceSpring(point, { x: 18, y: 18 }, frequency, 0.032)
  expect(point).toEqual({ x: 18, y: 18, vx: 0, vy: 0 })
})
