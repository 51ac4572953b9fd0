import { expect, it } from 'vitest'
import { resolveThinkingEffort } from './providers.ts'

it.each([
  [['low', 'medium', 'high'], 'medium', 'medium'],
  [['low', 'max'], 'medium', 'max'],
  [['none', 'low'], 'max', 'low'],
  [[], 'high', 'fallback'],
  [['low'], 'auto', 'fallback'],
  [['low'], 'turbo', 'fallback'],
])('of %j, the setting %s selects %s', (supported, current, selected) => {
  expect(resolveThinkingEffort(supported, current, 'fallback')).toBe(selected)
})
