import { expect, test } from 'vitest'
import { sanitizeLogValue } from './log-value.ts'

const nested = (depth: number, inner: unknown): unknown => (depth ? { in: nested(depth - 1, inner) } : inner)
const shared = { id: 1 }
const circular: Record<string, unknown> = { twice: [shared, shared] }
circular['self'] = circular
const unreadable = Object.defineProperty({}, 'trap', { enumerable: true, get: () => JSON.parse('') })
const failure = Object.assign(new TypeError('outer', { cause: 'inner' }), { apiKey: 'secret', stack: 'here' })

test.each([
  ['a long text', 'x'.repeat(10_001), `${'x'.repeat(10_000)}[Truncated]`],
  ['a long list', Array.from({ length: 150 }).fill(1), Array.from({ length: 100 }).fill(1)],
  ['a deep record', nested(8, {}), nested(8, '[MaxDepth]')],
  ['a deep text', nested(8, 'text'), nested(8, 'text')],
  ['a cycle', circular, { twice: [shared, shared], self: '[Circular]' }],
  ['what JSON lacks', [1n, Symbol('s'), Math.max], ['1n', '[Symbol s]', '[Function max]']],
  ['a failing getter', unreadable, { trap: '[Unserializable]' }],
  ['an error', failure, { name: 'TypeError', message: 'outer', stack: 'here', cause: 'inner' }],
])('%s', (_name, value, written) => {
  expect(sanitizeLogValue(value)).toEqual(written)
})
