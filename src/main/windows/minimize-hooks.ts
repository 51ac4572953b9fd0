import type { ShellWindow } from '#shell/types.ts'

const hooks = new WeakMap<ShellWindow, () => Promise<void>>()

/** Lets a window minimise in its own way. The button in its title bar stays the system's. */
export function installWindowMinimize(page: ShellWindow, minimize: () => Promise<void>): void {
  hooks.set(page, minimize)
}

export function minimizeWindow(page: ShellWindow): Promise<void> {
  return hooks.get(page)?.() ?? page.hide()
}
