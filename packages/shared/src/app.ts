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

const appMenuCommands = [
  'backup-database',
  'check-updates',
  'import-ebook',
  'import-pdf',
  'import-text',
  'import-web',
  'open-about',
  'open-help-docs',
  'open-model-settings',
  'open-release-notes',
  'open-settings',
  'report-issue',
  'restore-database',
  'sync-weread',
] as const

export type AppMenuCommand = (typeof appMenuCommands)[number]

export const isAppMenuCommand = (value: unknown): value is AppMenuCommand =>
  appMenuCommands.some((command) => command === value)

export interface AppUpdateState {
  status:
    | 'idle'
    | 'checking'
    | 'available'
    | 'not-available'
    | 'downloading'
    | 'downloaded'
    | 'download-error'
    | 'error'
    | 'unsupported'
  availableVersion?: string
  checkedAt?: string
  trigger?: 'manual' | 'auto'
  progress?: { percent: number }
  message?: string
}

export interface ReleaseNoteHighlight {
  type: string
  title: string
  description?: string
}
