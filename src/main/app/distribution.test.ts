import { expect, test } from 'vitest'
import { parseDistribution } from './distribution.ts'

test.for([
  ['https://example.org/', 'https://example.org'],
  ['http://127.0.0.1:8080/feed/', 'http://127.0.0.1:8080/feed'],
  ['http://example.org', null],
  ['http://127.0.0.1.example.org', null],
  ['file:///etc', null],
  ['', null],
])('the address %s counts as %s', ([feed, expected]) => {
  expect(parseDistribution({ feed }).feed).toBe(expected)
})
