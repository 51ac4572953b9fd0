import { isWindowCommand, menuActions, menuChannels, type Menu } from '#shell/menu.ts'
import { shortcutName } from './browser-shortcuts.ts'

export interface PageMenu {
  /** Nothing until the application has set one. */
  current: () => Menu | undefined
  onChange: (listener: () => void) => () => void
  /** An editing command goes to what has the focus when it arrives. */
  run: (id: string) => void
}

interface Line {
  platform: string
  send: (channel: string, ...args: unknown[]) => void
  on: (channel: string, listener: (...args: unknown[]) => void) => () => void
}

/** Keeps the application's menu at hand, and serves its shortcuts. */
export function connectMenu({ platform, send, on }: Line): PageMenu {
  let menu: Menu | undefined
  const run = (id: string) => send(menuChannels.chosen, id)

  on(menuChannels.set, (sent) => (menu = sent as Menu))
  send(menuChannels.asked)

  globalThis.addEventListener(
    'keydown',
    (event) => {
      // AltGr counts as Ctrl and Alt on Windows, and types letters.
      if (!(event.ctrlKey || event.metaKey) || event.repeat || event.getModifierState('AltGraph')) return
      const pressed = shortcutName(event, platform)
      const action = menuActions(menu?.menus ?? []).find(({ shortcut }) => shortcut === pressed)
      if (!action || isWindowCommand(action.id)) return
      event.preventDefault()
      run(action.id)
    },
    { capture: true },
  )

  return { current: () => menu, onChange: (listener) => on(menuChannels.set, listener), run }
}
