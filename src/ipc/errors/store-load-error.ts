import type { DesktopStoreLoadErrorInfo } from '#shared/app.ts'

/** Thrown if the library could not be opened. */
export class DesktopStoreLoadError extends Error {
  override name = 'DesktopStoreLoadError'
  readonly code: DesktopStoreLoadErrorInfo['code']
  readonly info: DesktopStoreLoadErrorInfo

  constructor(info: DesktopStoreLoadErrorInfo) {
    super(info.message || info.code)
    this.code = info.code
    this.info = info
  }
}
