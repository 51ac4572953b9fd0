import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { importDiscussedText, openDiscussion } from './support/discussion.ts'
import { fillLibrary } from './support/library.ts'
import { itemCard } from './support/reader.ts'
import { useApplication } from './support/use-application.ts'

const app = useApplication({ env: { LC_ALL: 'en_US.UTF-8' } })
const outside = mkdtempSync(join(tmpdir(), 'varelith-test-'))
beforeAll(() => fillLibrary(app, 1))
afterAll(() => rmSync(outside, { recursive: true }))

const shows = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor()
const item = (name: string) => app.page.getByRole('menuitem', { name, exact: true })

async function chooseFromMenu(...names: string[]) {
  await app.button('Menu').click()
  for (const name of names) await item(name).click()
}

it('backs everything up from the settings, and brings a deleted PDF back', async () => {
  await app.button('Settings').click()
  await app.page.getByText('Data management').click()
  app.answerNextDialog(outside)
  await app.button('Create complete backup').click()
  await shows('Complete backup created')
  const [name = ''] = readdirSync(outside)

  const { entities } = await app.desktop.library.catalog.list({ scope: { kind: 'library' }, pageSize: 9 })
  for (const entity of entities) if ('article' in entity) await app.desktop.article.delete(entity.article.id)
  for (const [folder, notice] of [
    [outside, 'Choose a complete, unmodified Varelith backup folder.'],
    [join(outside, name), 'Complete backup restored'],
  ] as const) {
    app.answerNextDialog(folder)
    await app.button('Restore complete backup').click()
    await app.button('Choose backup and restore').click()
    await shows(notice)
  }
  await app.button('Library').click()
  await shows('Tide tables')
  expect(readdirSync(join(app.userData, 'pdf'))).toHaveLength(1)
})

it('cuts and pastes by mouse, from the menu and at a right click in a dialog', async () => {
  const search = app.page.getByRole('searchbox')
  await search.fill('https://example.org/tides')
  await chooseFromMenu('Edit', 'Select All')
  await expect.poll(() => search.evaluate((field: HTMLInputElement) => field.selectionStart)).toBe(0)
  await chooseFromMenu('Edit', 'Cut')
  await expect.poll(() => search.inputValue()).toBe('')

  await app.page.keyboard.press('Control+n')
  const address = app.page.getByRole('dialog').getByRole('textbox')
  await address.click({ button: 'right' })
  await item('Paste').click()
  await expect.poll(() => address.inputValue()).toBe('https://example.org/tides')

  await address.click({ button: 'right' })
  await item('Undo').waitFor()
  for (const key of ['ArrowDown', 'Enter']) await app.page.keyboard.press(key)
  await expect.poll(() => address.inputValue()).toBe('')
  await app.page.keyboard.press('Escape')
  await address.waitFor({ state: 'detached' })
})

it('says how a check for updates from the menu ended', async () => {
  await chooseFromMenu('Help', 'Check for Updates...')
  await app.page.getByText('Automatic updates are not supported').first().waitFor()
})

it('leaves no reader and no discussion of the old library open after a restore', async () => {
  const backup = join(outside, 'backup.sqlite')
  app.answerNextDialog(backup)
  await chooseFromMenu('File', 'Back Up Database...')
  await shows('Database backup complete')
  expect(readdirSync(outside)).toContain('backup.sqlite')
  const [ids = { articleId: '', annotationId: '' }] = await importDiscussedText(app, 'Came later', [[]])
  await app.page.reload()

  const choice = Promise.withResolvers<string>()
  app.answerNextDialog(choice.promise)
  await chooseFromMenu('File', 'Restore Database...')
  await app.button('Choose backup and restore').click()
  const discussion = await openDiscussion(app, ids)
  await itemCard(app.page, 'Came later').click()
  await app.page.locator('.reader-app').waitFor()
  choice.resolve(backup)
  await Promise.all([discussion.waitForEvent('close'), shows('Tide tables'), shows('Database restored')])
  await expect.poll(() => app.page.content()).not.toContain('Came later')
})

it('restores from the screen that says the library cannot be opened', async () => {
  const backup = join(outside, 'unspoilt.sqlite')
  app.answerNextDialog(backup)
  await app.desktop.data.backupDatabase()
  await app.quit()
  writeFileSync(join(app.userData, 'varelith.sqlite'), 'This was a library once. '.repeat(400))
  await app.start()

  app.answerNextDialog(import.meta.filename)
  await chooseFromMenu('File', 'Restore Database...')
  await app.button('Choose backup and restore').click()
  await shows('Choose a valid SQLite database file.')
  app.answerNextDialog(backup)
  await chooseFromMenu('File', 'Restore Database...')
  await app.button('Choose backup and restore').click()
  await shows('Tide tables')
  await app.page.reload()
  await shows('Tide tables')
})
