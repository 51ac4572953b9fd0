import { expect, test } from 'vitest'
import { isBrowserShortcut } from './browser-shortcuts.ts'

test.each([
  ['linux', { ctrlKey: true, key: 'p', code: 'KeyP' }, true],
  ['linux', { ctrlKey: true, key: 'к', code: 'KeyR' }, true],
  ['linux', { key: 'F5', code: 'F5' }, true],
  ['linux', { altKey: true, key: 'ArrowLeft', code: 'ArrowLeft' }, true],
  ['linux', { ctrlKey: true, key: 'c', code: 'KeyI' }, false],
  ['linux', { ctrlKey: true, shiftKey: true, key: 'Z', code: 'KeyZ' }, false],
  ['linux', { ctrlKey: true, key: '+', code: 'Equal' }, false],
  ['win32', { ctrlKey: true, altKey: true, key: 'ś', code: 'KeyS' }, false],
  ['darwin', { metaKey: true, key: 's', code: 'KeyS' }, true],
  ['darwin', { ctrlKey: true, key: 'e', code: 'KeyE' }, false],
  ['darwin', { altKey: true, key: 'ArrowLeft', code: 'ArrowLeft' }, false],
])('on %s, %o is a shortcut of the browser: %s', (platform, pressed, expected) => {
  const keys = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false, ...pressed }
  expect(isBrowserShortcut(keys, { platform, development: false })).toBe(expected)
})
