import { resolve } from 'node:path'
import type { DataManagementPaths, DataPathKind } from '#ipc/data.ts'
import { getDesktop } from '#main/app/host.ts'
import { getLogPath } from '#main/app/logger.ts'
import { getDatabasePath, getDataDirectoryPath } from '#main/db/connection.ts'

export function getDataManagementPaths(): DataManagementPaths {
  return { dataDir: getDataDirectoryPath(), logFile: resolve(getLogPath()), databaseFile: getDatabasePath() }
}

export async function openDataManagementPath(kind: DataPathKind): Promise<void> {
  const path = getDataManagementPaths()[kind]
  if (kind !== 'dataDir') return getDesktop().revealFile(path)
  const failure = await getDesktop().openFolder(path)
  if (failure) throw new Error(failure)
}
