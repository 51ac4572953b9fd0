import { afterEach, expect, it, vi } from 'vitest'
import { scheduleIdlePreloadQueue } from './idle-queue.ts'
import { createPreloadEntry } from './preload-entry.ts'

afterEach(() => void vi.useRealTimers())

it('goes on after a module that fails, loads each once, and tries the failed one again on use', async () => {
  vi.useFakeTimers()
  const importFlaky = vi.fn(async () => 'flaky').mockRejectedValueOnce(new Error('not found'))
  const importSound = vi.fn(async () => 'sound')
  const [flaky, sound] = [createPreloadEntry('flaky', importFlaky), createPreloadEntry('sound', importSound)]

  const queue = scheduleIdlePreloadQueue([flaky.load, sound.load])
  await vi.runAllTimersAsync()
  await queue
  expect([flaky.status, sound.status]).toEqual(['failed', 'ready'])

  expect(await Promise.all([flaky.load(), flaky.load(), sound.load()])).toEqual(['flaky', 'flaky', 'sound'])
  expect([importFlaky.mock.calls.length, importSound.mock.calls.length]).toEqual([2, 1])
})
