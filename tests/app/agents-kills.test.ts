import { expect, test } from 'vitest'
import { killDuringAnswers } from '#tests/durability/kill-answers.ts'

test('killed while they answer, agents still answer every question exactly once', async () => {
  expect(await killDuringAnswers(6)).toBeGreaterThan(0)
})
