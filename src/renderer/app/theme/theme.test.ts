import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { formatColor, mixColors, parseColor, withAlpha } from './colors.ts'
import { themeToCssVariables } from './css-variables.ts'
import {
  defaultReaderSettings,
  readDesktopReaderBackgroundsByTone,
  readDesktopReaderSettings,
  subscribeDesktopReaderSettings,
  writeDesktopReaderSettings,
} from './reader-settings.ts'
import { createReaderThemeStore } from './reader-theme-store.ts'
import { themeRegistry } from './themes.ts'

it.each([
  [formatColor(parseColor(' #abcd ')), 'rgba(170, 187, 204, 0.867)'],
  [formatColor([12.5, 0, 255, 1]), '#0d00ff'],
  [formatColor([12.5, 0, 255, 0.9996]), 'rgba(13, 0, 255, 1)'],
  [withAlpha('hsl(142 44% 30%)', 0.16), 'rgba(43, 110, 68, 0.16)'],
  [mixColors('#b23223', 0.06, '0 0% 100%'), '#faf3f2'],
  [mixColors('#9b463b', 0.18, 'rgba(47,39,32,.12)'), 'rgba(117, 59, 49, 0.278)'],
  [mixColors('#fff0', 0.5, 'rgb(1 2 3 / 0)'), 'rgba(0, 0, 0, 0)'],
])('computes %s', (computed, expected) => expect(computed).toBe(expected))

it('gives both themes the same variables, so that a switch leaves none behind', () => {
  const dark = themeToCssVariables(themeRegistry.dark)
  expect(Object.keys(dark).toSorted()).toEqual(
    Object.keys(themeToCssVariables(themeRegistry.light)).toSorted(),
  )
  expect(dark).toMatchObject({
    '--card-foreground': '38 22% 90%',
    '--app-z-top-overlay': '360',
    '--app-action-primary-disabled-fg': '#8f897f',
    '--app-bubble-me-text-shadow': 'none',
    '--app-reader-bg': '#1a1815',
  })
})

describe('in a window', () => {
  const stored = new Map<string, string>()
  let systemScheme: EventTarget & { matches: boolean }
  let root: { dataset: Record<string, string> }

  beforeEach(() => {
    stored.clear()
    systemScheme = Object.assign(new EventTarget(), { matches: false })
    root = Object.assign({ dataset: {} }, { style: { setProperty() {} } })
    const localStorage = {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: stored.set.bind(stored),
    }
    vi.stubGlobal(
      'window',
      Object.assign(new EventTarget(), { localStorage, matchMedia: () => systemScheme }),
    )
    vi.stubGlobal('document', { documentElement: root })
  })
  afterEach(() => vi.unstubAllGlobals())

  const paper = () => readDesktopReaderSettings().backgroundColor
  const themeStore = () => createReaderThemeStore({ saveSettings: async () => {}, applyStore() {} })

  it.each([
    ['{"fontSize":40,"contentWidth":500}', { fontSize: 28, contentWidth: 600 }],
    ['{"fontSize":"18","backgroundColor":"#FFFDF8","distillationColor":"red"}', {}],
    ['{broken', {}],
  ])('reads the reader settings %s', (text, changed) => {
    stored.set('varelith.desktop.readerSettings', text)
    expect(readDesktopReaderSettings()).toEqual({ ...defaultReaderSettings, ...changed })
    expect(readDesktopReaderSettings()).toBe(readDesktopReaderSettings())
  })

  it('refuses a remembered paper of the wrong tone', () => {
    stored.set('varelith.desktop.readerBackgroundsByTone', '{"light":"#242019"}')
    expect(readDesktopReaderBackgroundsByTone()).toEqual({ light: '#fffdf8', dark: '#242019' })
  })

  it('tells listeners of its own writes and of storage cleared by another window', () => {
    const sizes: number[] = []
    subscribeDesktopReaderSettings(({ fontSize }) => sizes.push(fontSize))
    writeDesktopReaderSettings({ ...defaultReaderSettings, fontSize: 22 })
    stored.clear()
    for (const key of ['other', null]) window.dispatchEvent(Object.assign(new Event('storage'), { key }))
    expect(sizes).toEqual([22, 20])
  })

  it('brings back the paper last chosen in each tone', () => {
    const { selectThemePreference } = themeStore().getState()
    selectThemePreference('dark')
    expect(paper()).toBe('#242019')
    writeDesktopReaderSettings({ ...defaultReaderSettings, backgroundColor: '#171a21' })
    selectThemePreference('light')
    expect(paper()).toBe('#fffdf8')
    selectThemePreference('dark')
    expect(paper()).toBe('#171a21')
  })

  it.each([
    ['system', 'dark'],
    ['light', undefined],
  ])('with the preference %s applies %s when the system turns dark', (preference, applied) => {
    stored.set('varelith.themeId', preference)
    themeStore()
    systemScheme.matches = true
    systemScheme.dispatchEvent(new Event('change'))
    expect(root.dataset.theme).toBe(applied)
  })

  it('applies only the answer to the latest save', async () => {
    const applied: string[] = []
    const store = createReaderThemeStore({
      saveSettings: async ({ themeId }) => themeId,
      applyStore: (answer) => applied.push(answer),
    })
    store.getState().selectThemePreference('dark')
    store.getState().selectThemePreference('light')
    await expect.poll(() => applied).toEqual(['light'])
  })
})
