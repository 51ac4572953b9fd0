import { randomUUID } from 'node:crypto'
import { mkdir, rename } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { getDatabase, getDatabasePath } from './connection.ts'
import { blankPlaintextKeys, isSameFile, removeDatabaseFiles, removeSidecars } from './files.ts'

/**
 * Writes a consistent copy of the library while it stays in use, and gives the copy's path. A failure leaves a
 * file at that path as it was. The caller holds a lease or the maintenance.
 */
export async function backupDatabaseFile(targetPath: string): Promise<string> {
  const target = resolve(targetPath)
  if (isSameFile(target, getDatabasePath()))
    throw new Error('DATA_MANAGEMENT_BACKUP_TARGET_IS_CURRENT_DATABASE')
  const connection = getDatabase().$client
  const temporary = `${target}.tmp-${randomUUID()}`
  await mkdir(dirname(target), { recursive: true })
  try {
    await connection.backup(temporary)
    blankPlaintextKeys(temporary)
    await rename(temporary, target)
    // The log of the file that lay here would be replayed into the copy.
    removeSidecars(target)
    return target
  } finally {
    removeDatabaseFiles(temporary)
  }
}
