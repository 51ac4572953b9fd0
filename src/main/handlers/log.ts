import { clearLogFile, getLogPath, readLogFile } from '#main/app/logger.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'

export function registerLogIpc({ handleDesktopIpc }: DesktopIpcHandlerContext): void {
  handleDesktopIpc('log:clear', clearLogFile)
  handleDesktopIpc('log:path', getLogPath)
  handleDesktopIpc('log:read', readLogFile)
}
