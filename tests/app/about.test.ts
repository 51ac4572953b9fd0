import { beforeAll, expect, it } from 'vitest'
import { appInfo } from '#main/app/environment.ts'
import { useApplication } from './support/use-application.ts'

const app = useApplication()
const { button } = app
const { version } = appInfo()

beforeAll(async () => {
  await button('设置').click()
  await button('English').click()
  await button('About').click()
})

it('shows no dead link in a build without addresses, and lists the licences of what it ships', async () => {
  await app.page.getByText(`Desktop v${version}`).waitFor()
  expect(await app.page.locator('button.settings-row').allInnerTexts()).toEqual(['Open-source licenses'])

  await button(/^View licenses/).click()
  await app.page.getByPlaceholder('Search packages').fill('BETTER-sq')
  await button(/^better-sqlite3/).click()
  await button('Homepage').click()
  await expect.poll(() => app.links).toEqual([expect.stringContaining('better-sqlite3')])
  await app.page.keyboard.press('Escape')
})

it('plays an update through: card, download in the background, restart, and the note of the new version', async () => {
  await app.page.getByRole('checkbox', { name: 'Developer mode' }).click()
  await button('Simulate background check').click()
  await button(/^Update available/).click()
  await button('Update now').click()
  await button('Download in background').click()
  await button(/^Downloading/).waitFor()
  await button('Restart and update').click({ timeout: 50_000 })

  await app.page
    .getByRole('dialog', { name: `Updated to ${version}` })
    .getByText('One library for all you read')
    .waitFor()
  await button('Start using').click()
  expect((await app.desktop.store.getState()).settings.lastSeenVersion).toBe(version)
})
