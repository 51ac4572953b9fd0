import { logChannels } from '#ipc/log.ts'
import { clearLogFile, getLogPath, readLogFile } from '#main/app/logger.ts'
import type { Handlers } from '#main/ipc/requests.ts'

export function logHandlers(): Handlers<typeof logChannels> {
  return {
    'log:clear': clearLogFile,
    'log:path': getLogPath,
    'log:read': readLogFile,
  }
}
