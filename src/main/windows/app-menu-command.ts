import { logInfo } from '#main/app/logger.ts'
import type { AppMenuCommand } from '#shared/app.ts'
import { getMainWindow } from './main-window.ts'

/** Hands a command to the main window; without one it is dropped. */
export function sendAppMenuCommand(command: AppMenuCommand): void {
  const page = getMainWindow()
  if (page && !page.closed) page.send('app-menu:command', command)
  else logInfo('app.menu.command_skipped', { command, reason: 'main_window_unavailable' })
}
