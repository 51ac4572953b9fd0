import { expect, it } from 'vitest'
import { useApplication } from './support/use-application.ts'

const app = useApplication({ firstRun: true })

it('rests at its end from the start under reduced motion, with the passage underlined', async () => {
  await app.page.emulateMedia({ reducedMotion: 'reduce' })
  await app.page.reload()
  await app.page.locator('.onboarding.at-peek').waitFor()
  const widthOf = (selector: string) =>
    app.page
      .locator(selector)
      .evaluateAll((all) =>
        all.flatMap((one) => [...one.getClientRects()]).reduce((sum, { width }) => sum + width, 0),
      )
  await expect
    .poll(async () =>
      Math.abs((await widthOf('.onboarding-underline i')) - (await widthOf('.onboarding mark'))),
    )
    .toBeLessThan(1)
})

it('offers its languages from the first second, which a new library follows', async () => {
  await app.page.emulateMedia({ reducedMotion: 'no-preference' })
  await app.page.reload()
  await app.page.locator('.onboarding.at-wordmark:not(.at-open)').waitFor()
  await app.page.getByRole('radio', { name: '日本語' }).click()
  await app.button('スキップ').waitFor()
  await expect.poll(async () => (await app.desktop.store.getState()).user.nickname).toBe('わたし')
  const { settings } = await app.desktop.store.getState()
  expect(settings).toMatchObject({ uiLanguage: 'ja', bilingualTranslationTargetLanguage: 'ja' })
  await app.desktop.store.saveSettings({ uiLanguage: 'zh-CN' })
})

it('is skipped by Escape, changes its language, leads to a first book and does not come again', async () => {
  await app.page.emulateMedia({ reducedMotion: 'no-preference' })
  await app.page.reload()
  await app.page.locator('.onboarding.at-wordmark').waitFor()
  await app.page.keyboard.press('Escape')
  expect(await app.button('跳过').count()).toBe(0)

  await app.page.getByRole('radio', { name: 'English' }).click()
  await app.button(/^Import an ebook/).click()
  await app.page.locator('.import-dialog').waitFor()

  await app.restart()
  await app.button('Collapse sidebar').waitFor()
})
