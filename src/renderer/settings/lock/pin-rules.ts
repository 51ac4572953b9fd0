import { desktopIpcErrorRetryAfterMs } from '#ipc/errors/desktop-ipc-error.ts'

export const PIN_LENGTH = 4

/** The whole seconds until the next try, when a failure names a cool-down. */
export function retryAfterSeconds(error: unknown): number | undefined {
  const delay = desktopIpcErrorRetryAfterMs(error)
  return delay && Math.ceil(delay / 1000)
}
