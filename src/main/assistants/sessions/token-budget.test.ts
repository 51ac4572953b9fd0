import { expect, test } from 'vitest'
import { approximateTokens, fitTexts } from './token-budget.ts'

test('only the longest texts are cut, in the middle, and all of them then fit', () => {
  const [short, long, longer] = ['短。', `始${'潮'.repeat(900)}终`, `始${'汐'.repeat(5000)}终`]
  const fitting = fitTexts([longer, short, long], 600)
  expect(fitting[1]).toBe(short)
  for (const cut of [fitting[0], fitting[2]]) expect(cut).toMatch(/^始[^]+略去 \d+ 字[^]+终$/)
  expect(approximateTokens(fitting.join(''))).toBeLessThan(660)
  expect(fitTexts([longer, short], Infinity)).toEqual([longer, short])
  expect(fitTexts([], 0)).toEqual([])
})
