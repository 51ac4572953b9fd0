import { join } from 'node:path'
import { expect, it } from 'vitest'
import { fillLibrary } from './support/library.ts'
import { settled } from './support/reader.ts'
import { useApplication } from './support/use-application.ts'

const app = useApplication({ entry: join(import.meta.dirname, 'support/own-keychain-main.ts') })

it('unlocks with the right PIN after two wrong ones, typed in one go', async () => {
  const { appLock } = app.desktop
  await appLock.setPin({ pin: '1234', confirmPin: '1234' })
  await appLock.setEnabled({ enabled: true })
  await app.desktop.store.saveSettings({ uiLanguage: 'en' })
  await app.page.reload()
  await app.button('Lock app (Ctrl+L)').click()
  await app.button('Slide to unlock').press('Enter')
  await app.page.locator('input[aria-label="App lock PIN"]:focus').waitFor()
  await app.page.keyboard.type('999988881234')
  await app.button('Settings').waitFor()
})

it.each(['en', 'ja'] as const)(
  'scrolls no screen sideways in a window at triple size (%s)',
  async (uiLanguage) => {
    await fillLibrary(app, 13)
    await app.desktop.store.saveSettings({ uiLanguage, developerModeEnabled: true })
    await app.page.reload()
    await app.resize(393, 273)

    const wide = new Set<string>()
    async function visit(selector: string) {
      const buttons = app.page.locator(selector)
      await buttons.first().waitFor()
      for (const button of await buttons.all()) {
        await button.click()
        await settled(app.page)
        for (const name of await app.page.evaluate(sidewaysScrolls)) wide.add(name)
      }
    }
    for (const buttons of [
      '.app-nav-button',
      '.stats-toolbar .segmented-control-option >> nth=3',
      '.stats-toolbar .segmented-control-option >> nth=1',
      '.app-nav-actions button >> nth=-1',
      '.settings-nav button',
    ])
      await visit(buttons)
    expect([...wide]).toEqual([])
  },
)

function sidewaysScrolls(): string[] {
  return [...document.querySelectorAll('.app-content *')]
    .filter(
      (box) => /auto|scroll/.test(getComputedStyle(box).overflowX) && box.scrollWidth > box.clientWidth + 1,
    )
    .map((box) => box.className)
}
