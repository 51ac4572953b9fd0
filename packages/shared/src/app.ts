export type RendererRole = 'main' | 'annotation'

/** Why the library could not be opened. */
export interface DesktopStoreLoadErrorInfo {
  code: 'DATABASE_TOO_NEW' | 'DATABASE_UNAVAILABLE'
  message?: string
  detail?: string
  requiredReaderLevel?: number
  supportedReaderLevel?: number
  logPath?: string
}
