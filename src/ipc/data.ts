import type { DesktopStore } from '#shared/library.ts'
import type { SavedFile } from './app.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export const dataPathKinds = ['dataDir', 'logFile', 'databaseFile'] as const
export type DataPathKind = (typeof dataPathKinds)[number]
export type DataManagementPaths = Record<DataPathKind, string>

export type DataBackupResult = SavedFile

/** `backupPath` is the safety copy of what was replaced; empty when there was no library. */
export type DataRestoreResult =
  | { canceled: true }
  | { canceled: false; backupPath: string; store: DesktopStore }

export interface DataChannels {
  'data:full-backup': () => DataBackupResult
  'data:full-restore': () => DataRestoreResult
  'data:database-backup': () => DataBackupResult
  'data:database-restore': () => DataRestoreResult
  'data:open-path': (kind: DataPathKind) => void
  'data:paths': () => DataManagementPaths
}

const request = { roles: mainOnly, validation: noArgs, databaseIndependent: true } as const
const takeover = {
  roles: mainOnly,
  validation: noArgs,
  databaseLifecycle: true,
  servesLoadError: true,
} as const

export const dataIpcInvokeDescriptors = {
  'data:full-backup': { ...takeover, route: ['data', 'backupFullData'] },
  'data:full-restore': { ...takeover, route: ['data', 'restoreFullData'] },
  'data:database-backup': { ...request, route: ['data', 'backupDatabase'] },
  'data:database-restore': { ...takeover, route: ['data', 'restoreDatabase'] },
  'data:open-path': { ...request, route: ['data', 'openPath'], validation: 'schema' },
  'data:paths': { ...request, route: ['data', 'getPaths'] },
} as const satisfies Descriptors<DataChannels>
