import { appInfo, usesDevServer } from '#main/app/environment.ts'
import { getShell } from '#main/app/host.ts'
import { logError } from '#main/app/logger.ts'
import type { Quitter } from '#main/app/quit.ts'
import type { Subsystems } from '#main/app/subsystem.ts'
import { installSmokeProbe } from './smoke-probe.ts'
import { recordStartupTiming } from '#main/app/timing.ts'
import type { RendererRoleRegistry } from '#main/ipc/renderer-roles.ts'
import type { ShellWindow } from '#shell/types.ts'

export const mainWindowSize = { width: 1180, height: 820 }

let mainWindow: ShellWindow | undefined

export function getMainWindow(): ShellWindow | undefined {
  return mainWindow
}

/** Opens the main window and waits until its page has loaded, or the user has closed it. */
export async function createWindow(
  { roles, subsystems }: { roles: RendererRoleRegistry; subsystems: Subsystems },
  quit: Quitter['quit'],
): Promise<void> {
  recordStartupTiming('window.create_start')
  const page = await getShell().openWindow({
    query: {},
    title: appInfo().name,
    ...mainWindowSize,
    minWidth: 980,
    minHeight: 700,
  })
  mainWindow = page
  const unregister = roles.register('main', page)
  recordStartupTiming('window.created')

  page.on('closed', () => {
    unregister()
    if (mainWindow === page) mainWindow = undefined
  })
  page.on('focus', () => subsystems.notify('onWindowFocused'))
  page.on('crashed', () => logError('renderer.process_gone', new Error('The page crashed')))
  recordFirst(page, 'dom-ready', 'renderer.dom_ready')
  recordFirst(page, 'ready', 'renderer.did_finish_load')
  installSmokeProbe(page, quit)

  recordStartupTiming('renderer.load_start', { mode: usesDevServer() ? 'dev-server' : 'file' })
  try {
    await page.loaded()
  } catch (error) {
    if (page.closed) return
    throw error
  }
  recordStartupTiming('renderer.load_complete')
  if (usesDevServer() && process.env['VARELITH_OPEN_DEVTOOLS'] === '1')
    page.command('devTools').catch((error: unknown) => logError('window.dev_tools_failed', error))
}

function recordFirst(page: ShellWindow, event: 'dom-ready' | 'ready', timing: string): void {
  const stop = page.on(event, () => {
    stop()
    recordStartupTiming(timing)
  })
}
