const macOsSigns: Record<string, string> = { Alt: '⌥', Shift: '⇧', Mod: '⌘' }

/** A menu item's shortcut as the system writes it. */
export function shortcutLabel(shortcut: string, platform: string): string {
  if (platform !== 'darwin') return shortcut.replace('Mod', 'Ctrl')
  const keys = shortcut.split('+')
  const signs = Object.keys(macOsSigns).flatMap((key) => (keys.includes(key) ? [macOsSigns[key]] : []))
  return [...signs, keys.at(-1)].join('')
}
