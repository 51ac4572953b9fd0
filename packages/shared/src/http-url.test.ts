import { expect, it } from 'vitest'
import { splitHost } from './split-host.ts'

it.each([
  ['api.openai.com', 'openai.com'],
  ['api.openai.com.evil.example:8443', 'evil.example:8443'],
  ['api.openai.com.evil.example.', 'evil.example.'],
  ['api.service.co.jp', 'service.co.jp'],
  ['people.com.cn:8443', 'people.com.cn:8443'],
  ['127.0.0.1:11434', '127.0.0.1:11434'],
  ['localhost:11434', 'localhost:11434'],
  ['[::1]:80', '[::1]:80'],
])('%s belongs to %s', (host, site) => {
  const [subdomains, end] = splitHost(host)
  expect([subdomains + end, end]).toEqual([host, site])
})
