type Keys = Pick<KeyboardEvent, 'key' | 'altKey' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'repeat'>

export function isAppLockShortcutEvent(keys: Keys, platform: string): boolean {
  if (!['l', 'L'].includes(keys.key) || keys.altKey || keys.shiftKey || keys.repeat) return false
  return platform === 'darwin' ? keys.metaKey && !keys.ctrlKey : keys.ctrlKey && !keys.metaKey
}
