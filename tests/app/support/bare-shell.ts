import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { findBrowser } from '#shell/browser/find-browser.ts'
import { startShell, type RunningShell } from '#shell/shell.ts'
import type { ShellWindow, WindowOptions } from '#shell/types.ts'
import { connectToWindow } from './application.ts'

export interface BareShell extends AsyncDisposable {
  shell: RunningShell
  first: ShellWindow
  page: Page
  errors: unknown[]
}

export const smallWindow: WindowOptions = {
  query: {},
  title: 'Bare',
  width: 800,
  height: 600,
  minWidth: 640,
  minHeight: 480,
}

export function requireBrowser(): string {
  const browser = findBrowser()
  if (!browser) throw new Error('No browser is installed')
  return browser
}

/** The shell alone, in this process, with an empty page that offers its `connection` as a global. */
export async function startBareShell(): Promise<BareShell> {
  const userData = await mkdtemp(join(tmpdir(), 'varelith-test-'))
  const folder = join(userData, 'page')
  const root = join(import.meta.dirname, 'bare-page')
  await build({ root, configFile: false, logLevel: 'error', build: { outDir: folder } })

  const errors: unknown[] = []
  const shell = await startShell({
    browser: requireBrowser(),
    userData,
    files: { folder },
    pictures: { mayLoad: async () => true, fetch: () => Promise.reject(new Error('No network')) },
    headless: true,
    onError: (error) => errors.push(error),
  })
  const first = await shell.openWindow(smallWindow)
  await first.loaded()
  return {
    shell,
    first,
    errors,
    page: await connectToWindow(await shell.debuggingPort()),
    async [Symbol.asyncDispose]() {
      await shell.stop()
      await rm(userData, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}
