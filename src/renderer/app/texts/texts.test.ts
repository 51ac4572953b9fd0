import { describe, expect, it, vi } from 'vitest'
import { relativeTimeParts } from './dates.ts'
import { enResources } from './en.ts'
import { jaResources } from './ja.ts'
import { createTextRuntime, type TextTree } from './text-runtime.ts'
import { zhCNResources } from './zh-CN.ts'

function placeholders(tree: TextTree, path = ''): Record<string, string[]> {
  return Object.fromEntries(
    Object.entries(tree).flatMap(([name, node]) =>
      typeof node === 'string'
        ? [[path + name, [...new Set(node.match(/\{\{.*?\}\}/g))].toSorted()]]
        : Object.entries(placeholders(node, `${path}${name}.`)),
    ),
  )
}

it.each([
  ['en', enResources],
  ['ja', jaResources],
])('%s has the keys and placeholders of the Chinese texts', (_, { app }) => {
  const exception = { 'readerTranslation.common.translationCompleteWithFailuresToast': expect.any(Array) }
  expect(placeholders(app)).toEqual({ ...placeholders(zhCNResources.app), ...exception })
})

describe('text runtime', () => {
  function setUp() {
    const loads: PromiseWithResolvers<TextTree>[] = []
    const runtime = createTextRuntime({
      builtIn: { onlyChinese: '中文', blank: '空' },
      load: () => {
        const load = Promise.withResolvers<TextTree>()
        loads.push(load)
        return load.promise
      },
      onApplied: () => {},
    })
    return { runtime, loads }
  }

  it('loads a language once and lets the latest request win', async () => {
    const { runtime, loads } = setUp()
    for (const language of ['ja', 'en', 'ja']) runtime.change(language)
    expect(loads).toHaveLength(2)
    loads[0]?.resolve({})
    await runtime.ensure('ja')
    expect(runtime.language()).toBe('ja')
    loads[1]?.resolve({})
    await runtime.ensure('en')
    expect(runtime.language()).toBe('ja')
    runtime.change('en')
    expect(runtime.language()).toBe('en')
  })

  it('keeps its language after a failed load and tries again when asked', async () => {
    const { runtime, loads } = setUp()
    using _ = vi.spyOn(console, 'warn').mockImplementation(() => {})
    runtime.change('en')
    loads[0]?.reject(new Error('gone'))
    await expect(runtime.ensure('en')).rejects.toThrow('gone')
    expect(runtime.language()).toBe('zh-CN')
    runtime.change('en')
    expect(loads).toHaveLength(2)
  })

  it.each([
    ['time.day', { count: 1 }, '1 day'],
    ['time.day', { count: 0 }, '0 days'],
    ['hits', { count: 2, query: '<b>$& {{count}}' }, '2 for <b>$& {{count}}'],
    ['blank', undefined, ''],
    ['onlyChinese', undefined, '中文'],
    ['time', undefined, undefined],
    ['time.constructor.name', undefined, undefined],
  ])('looks up %s with %j', async (key, values, text) => {
    const { runtime, loads } = setUp()
    runtime.change('en')
    loads[0]?.resolve({
      time: { day: '{{count}} day', day_other: '{{count}} days' },
      hits: '{{count}} for {{query}}',
      blank: '',
    })
    await runtime.ensure('en')
    expect(runtime.lookUp(key, values)).toBe(text)
  })
})

const day = 86_400
it.each([
  [-300, 0, 'second'],
  [59, 0, 'second'],
  [60, 1, 'minute'],
  [day - 60, 23, 'hour'],
  [6 * day, 6, 'day'],
  [29 * day, 4, 'week'],
  [364 * day, 12, 'month'],
  [365 * day, 1, 'year'],
])('%i seconds ago is %i %s', (seconds, count, unit) => {
  expect(relativeTimeParts('1970-01-01T00:00:00Z', seconds * 1000)).toEqual({ count, unit })
})
