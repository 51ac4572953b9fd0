type Keys = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

export interface ShortcutOptions {
  platform: string
  /** Leaves reloading, the context menu and the developer tools to the browser. */
  development: boolean
}

const page = globalThis

// "Mod" is Command on macOS and Ctrl elsewhere. Editing, closing, zoom and full screen are left to the browser.
const developerShortcuts = /^(F12|(Mod\+)?(Shift\+)?F5|Mod\+(Shift\+)?R|Mod\+Shift\+[CIJ])$/
const otherShortcuts =
  /^(F[1367]|(Mod\+|Shift\+)F3|Shift\+Escape|Mod\+[BDEFGJKLNOPSTU]|Mod\+Shift\+[ABDGMNOPT]|Browser\w+)$/
// On macOS these move the caret, or hide the application.
const shortcutsOutsideMacOs = /^(Alt\+(ArrowLeft|ArrowRight|Home)|Mod\+H)$/

/** As "Mod+Alt+Shift+N". Its text also runs in a site's frame, so it may use nothing around it. */
export function shortcutName(keys: Keys, platform: string): string {
  // A keyboard without Latin letters has its shortcuts where the American one has them.
  const letter = /^[ -~]$/.test(keys.key) ? keys.key.toUpperCase() : /^Key(.)$/.exec(keys.code)?.[1]
  return [
    (platform === 'darwin' ? keys.metaKey : keys.ctrlKey) && 'Mod',
    keys.altKey && 'Alt',
    keys.shiftKey && 'Shift',
    letter ?? keys.key,
  ]
    .filter(Boolean)
    .join('+')
}

/** The names of the keys that the browser would answer with a feature of its own: print, save, find, reload and so on. */
export function browserShortcuts({ platform, development }: ShortcutOptions): RegExp[] {
  return [
    otherShortcuts,
    ...(development ? [] : [developerShortcuts]),
    ...(platform === 'darwin' ? [] : [shortcutsOutsideMacOs]),
  ]
}

export function isBrowserShortcut(keys: Keys, options: ShortcutOptions): boolean {
  const name = shortcutName(keys, options.platform)
  return browserShortcuts(options).some((names) => names.test(name))
}

/** The page hears every key as before; only the browser no longer acts on its own shortcuts. */
export function muteBrowserShortcuts(options: ShortcutOptions): void {
  page.addEventListener(
    'keydown',
    (event) => {
      if (isBrowserShortcut(event, options)) preventAfterListeners(event)
    },
    { capture: true },
  )

  // Even in a text field its menu offers printing, a web search and the developer tools.
  if (!options.development) page.addEventListener('contextmenu', (event) => event.preventDefault())

  // Only while Ctrl is down: a listener that may refuse the wheel makes all scrolling wait for the page.
  const refuseZoom = (event: WheelEvent) => event.ctrlKey && event.preventDefault()
  function followCtrl({ ctrlKey }: KeyboardEvent): void {
    if (ctrlKey) page.addEventListener('wheel', refuseZoom, { passive: false })
    else page.removeEventListener('wheel', refuseZoom)
  }
  page.addEventListener('keydown', followCtrl, { capture: true })
  page.addEventListener('keyup', followCtrl, { capture: true })
}

/** Keeps the browser from closing the window or filling the screen with it. */
export function holdAuxiliaryKeys(platform: string, requestClose: () => void): void {
  page.addEventListener(
    'keydown',
    (event) => {
      const name = shortcutName(event, platform)
      if (name === 'F11' || name === 'Mod+W') event.preventDefault()
      if (name === 'Mod+W') requestClose()
    },
    { capture: true },
  )
}

/** Listeners take a prevented event for one that has been dealt with, so this comes last, wherever it stops. */
function preventAfterListeners(event: Event): void {
  const listening = new AbortController()
  function preventAtLastStop(heard: Event): void {
    if (heard.cancelBubble || heard.currentTarget === page.window) event.preventDefault()
  }
  for (const target of event.composedPath())
    target.addEventListener(event.type, preventAtLastStop, { signal: listening.signal })
  setTimeout(() => listening.abort())
}
