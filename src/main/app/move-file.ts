import { rename } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { errorCode } from '#shared/runtime-guards.ts'

const REFUSALS = ['EPERM', 'EACCES', 'EBUSY']
const PATIENCE_MS = 5000
const PAUSE_MS = 50

/** Virus scanners and synced folders hold new files for moments, and Windows refuses to move these meanwhile. */
export async function onceReleased<Result>(move: () => Result | Promise<Result>): Promise<Result> {
  const deadline = performance.now() + PATIENCE_MS
  for (;;) {
    try {
      return await move()
    } catch (error) {
      const isHeld = process.platform === 'win32' && REFUSALS.includes(errorCode(error))
      if (!isHeld || performance.now() >= deadline) throw error
    }
    await sleep(PAUSE_MS)
  }
}

export const moveFile = (from: string, to: string): Promise<void> => onceReleased(() => rename(from, to))
