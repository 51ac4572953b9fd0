import type { ReadingMemoryModelFailure } from '#shared/reading-memory-model.ts'
import { errorCode } from '#shared/runtime-guards.ts'

export class ModelLifecycleError extends Error {
  override name = 'ModelLifecycleError'
  readonly failure: ReadingMemoryModelFailure

  constructor(failure: ReadingMemoryModelFailure, message: string, cause?: unknown) {
    super(message, cause === undefined ? undefined : { cause })
    this.failure = failure
  }
}

/** The reason with which a download is aborted. */
export class ModelDownloadCanceledError extends Error {
  override name = 'ModelDownloadCanceledError'
  override message = 'Model download canceled'
}

const timeoutCodes = ['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_HEADERS_TIMEOUT', 'UND_ERR_BODY_TIMEOUT']
const storageErrorCodes = `EACCES EBUSY EEXIST EIO EISDIR ELOOP EMFILE ENAMETOOLONG ENFILE ENOENT ENOTDIR
  ENOTEMPTY ENOSPC EPERM EROFS`.split(/\s+/)

export const integrityError = (message: string, cause?: unknown) =>
  new ModelLifecycleError('integrity', message, cause)

export function modelFailure(error: unknown): ReadingMemoryModelFailure {
  if (error instanceof ModelLifecycleError) return error.failure
  const code = errorCode(error)
  if (timeoutCodes.includes(code)) return 'timeout'
  // Node reports EDQUOT, a used-up quota, as an unknown system error.
  return storageErrorCodes.includes(code) || code.startsWith('Unknown system error') ? 'storage' : 'network'
}
