import { expect, test } from 'vitest'
import { killDuringWrites } from '#tests/durability/kill-rounds.ts'

test('killed during writes, the library stays intact and holds every answered one', async () => {
  expect(await killDuringWrites(6)).toBeGreaterThan(0)
})
