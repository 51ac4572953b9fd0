import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, renameSync, rmdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { onceReleased } from '#main/app/move-file.ts'
import { removeSidecars } from './files.ts'

// A database and its folders cannot be replaced in one step. So all that is replaced first moves into the folder
// `restore-undo`, and as long as that folder exists, what lies in it is the library. Only renames are needed, so
// a full disk does not stand in the way back.

export interface Replacement {
  /** Moves an entry of the data folder out of the way, if it is there. */
  setAside(name: string): Promise<void>
  /** The one step that makes the new library the library. Gives the folder that can now be removed. */
  commit(): Promise<string>
  /** Gives the entries that can now be removed. */
  undo(): Promise<string[]>
}

let isUnderWay = false

const undoFolder = (databasePath: string) => join(dirname(databasePath), 'restore-undo')
const discardPath = (databasePath: string) => join(dirname(databasePath), `restore-discarded-${randomUUID()}`)

export function beginReplacement(databasePath: string): Replacement {
  const folder = undoFolder(databasePath)
  mkdirSync(folder)
  isUnderWay = true
  return {
    async setAside(name) {
      const live = join(dirname(databasePath), name)
      if (existsSync(live)) await onceReleased(() => renameSync(live, join(folder, encodeURIComponent(name))))
    },
    async commit() {
      const discarded = discardPath(databasePath)
      await onceReleased(() => renameSync(folder, discarded))
      isUnderWay = false
      return discarded
    },
    undo() {
      isUnderWay = false
      return onceReleased(() => undoInterruptedReplacement(databasePath))
    },
  }
}

/** Comes before every opening of the library. It may itself be cut short at any point, and run again. */
export function undoInterruptedReplacement(databasePath: string): string[] {
  const folder = undoFolder(databasePath)
  if (isUnderWay || !existsSync(folder)) return []
  const discarded: string[] = []
  // Sorted: the database returns before its log, which would else be taken for the new database's.
  for (const entry of readdirSync(folder).toSorted()) {
    const live = join(dirname(databasePath), decodeURIComponent(entry))
    if (entry === basename(databasePath)) removeSidecars(databasePath)
    if (existsSync(live)) {
      const aside = discardPath(databasePath)
      renameSync(live, aside)
      discarded.push(aside)
    }
    renameSync(join(folder, entry), live)
  }
  rmdirSync(folder)
  return discarded
}
