import { expect, test } from 'vitest'
import { payloadBoundaryIssue } from './payload-limits.ts'

const nested = (depth: number): unknown => (depth === 0 ? 1 : [nested(depth - 1)])
const list = (length: number) => Array<number>(length).fill(0)

test.for<[string | undefined, () => unknown]>([
  [undefined, () => [nested(15), list(100_000)]],
  ['Payload nesting is too deep', () => nested(17)],
  ['Payload contains too many values', () => [list(100_000), list(99_998)]],
  ['Payload contains an oversized array', () => list(100_001)],
  ['Payload object contains too many properties', () => Object.fromEntries(list(501).entries())],
  ['Payload contains an overlong string', () => ['x'.repeat(20_000_001)]],
])('payload limits: %s', ([issue, payload]) => {
  expect(payloadBoundaryIssue(payload())).toBe(issue)
})
