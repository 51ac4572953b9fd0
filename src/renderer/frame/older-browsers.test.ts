import { expect, onTestFinished, test } from 'vitest'

const newer: [owner: object, name: string][] = [
  [Map.prototype, 'getOrInsertComputed'],
  [WeakMap.prototype, 'getOrInsertComputed'],
  [Blob.prototype, 'bytes'],
  [RegExp, 'escape'],
  [Uint8Array, 'fromBase64'],
]

async function results() {
  const letters = new Map([['a', undefined]])
  const owner = {}
  const lengths = new WeakMap<object, number>()
  const handle = String.raw`C++ (a.b) [c]{2} ^$ | \d*? e/f 阅读 😀`
  return [
    letters.getOrInsertComputed('a', () => undefined),
    [lengths.getOrInsertComputed(owner, () => 1), lengths.getOrInsertComputed(owner, () => 2)],
    await new Blob(['é', 'b']).bytes(),
    ['', 'u'].map((flags) => new RegExp(`^${RegExp.escape(handle)}$`, flags).test(handle)),
    Uint8Array.fromBase64('w6n/ AA=='),
  ]
}

test('an older browser gets the functions that it lacks, and they do what the newer ones do', async () => {
  const expected = await results()
  for (const [owner, name] of newer) {
    const own = Object.getOwnPropertyDescriptor(owner, name)
    if (own) onTestFinished(() => void Object.defineProperty(owner, name, own))
    Reflect.deleteProperty(owner, name)
  }
  await import('./older-browsers.ts')
  expect(await results()).toEqual(expected)
})
