import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { sedimentation } from '#renderer/app/texts/en/sedimentation.ts'
import { makeEpub, proseParagraphs } from '#tests/fixtures/epub.ts'
import { startModelServer } from '#tests/fixtures/model-server.ts'
import { discussionOpenedBy } from './support/discussion.ts'
import { reviewTurn } from './support/distillation.ts'
import { marksExactly, openBook, pageText, selectInBook } from './support/ebook.ts'
import { closeReader, itemCard, writeOnSelection } from './support/reader.ts'
import { useApplication } from './support/use-application.ts'

const app = useApplication({
  firstRun: true,
  entry: join(import.meta.dirname, 'support/own-keychain-main.ts'),
})
const server = await startModelServer()
const outside = mkdtempSync(join(tmpdir(), 'varelith-test-'))
afterAll(async () => {
  await server.close()
  rmSync(outside, { recursive: true })
})

const TITLE = 'The Crossing'
const PASSAGE = 'nobody on the quay waved'
const NOTE = 'Silence can be a verdict.'
const { button } = app
const buttonIn = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const shows = (text: string, page = app.page) =>
  page.getByText(text).filter({ visible: true }).first().waitFor()
let discussion: Page

async function expectNoteAtItsPassage() {
  await expect.poll(() => pageText(app.page)).toContain(PASSAGE)
  await expect.poll(() => marksExactly(app.page, PASSAGE)).toBe(true)
  await app.page.locator('.reader-note', { hasText: NOTE }).waitFor()
}

async function enterPin(field: string) {
  await app.page.locator(`input[aria-label="${field}"]:focus`).waitFor()
  await app.page.keyboard.type('2468')
}

it('starts for the first time, and takes in a book', async () => {
  const file = join(outside, 'crossing.epub')
  const chapters = [
    { title: 'Before', body: '<p>It had rained.</p>' },
    { title: 'Harbour', body: `<p>The ferry left, and ${PASSAGE}.</p>${proseParagraphs(20)}` },
  ]
  writeFileSync(file, makeEpub({ title: TITLE, chapters }))

  await button('跳过').click()
  await app.page.getByRole('radio', { name: 'English' }).click()
  await button(/^Import an ebook/).click()
  await app.page.locator('.import-dialog input[type=file]').setInputFiles(file)
  await button(`Open ${TITLE}`).waitFor()
  await button('Done').click()
  await itemCard(app.page, TITLE).waitFor()
})

it('connects a provider', async () => {
  await button('Assistants').click()
  await button('Configure models & routing').click()
  await button(/^Add model provider/).click()
  await button(/^OpenRouter/).click()
  await app.page.getByLabel('Base URL', { exact: true }).fill(`${server.origin}/v1`)
  await app.page.getByLabel('API Key', { exact: true }).fill('sk-typed')
  await button('Save').click()
  await app.page.getByRole('combobox', { name: 'Default model provider' }).click()
  await app.page.getByRole('option', { name: /OpenRouter/ }).click()
  await shows('Used')
  await button('Library').click()
})

it('writes on a passage, and a companion answers in its discussion', async () => {
  await openBook(app.page, TITLE)
  await app.page.keyboard.press('ArrowRight')
  await expect.poll(() => pageText(app.page)).toContain(PASSAGE)
  await selectInBook(app.page, PASSAGE)
  await writeOnSelection(app.page, 'Why this silence?')

  discussion = await discussionOpenedBy(app, () => button('Open discussion').click())
  server.queue('The town has already decided.')
  await discussion.getByRole('textbox', { name: 'Reply' }).fill('@JuneHartley what do you make of it?')
  await discussion.keyboard.press('Enter')
  await shows('The town has already decided.', discussion)
  expect(JSON.stringify(server.requests.at(-1)?.messages)).toContain(PASSAGE)
})

it('distils the discussion, has the draft reviewed and publishes it', async () => {
  const [page] = await Promise.all([
    app.page.context().waitForEvent('page'),
    buttonIn(discussion, 'Distill these thoughts').click(),
  ])
  await page.getByRole('textbox', { name: sedimentation.draftTitle }).fill('Silence is a verdict.')
  const softer = { title: 'Soften', targetText: 'is a', replacementText: 'can be a' }
  server.queue(reviewTurn({ type: 'proposal', kind: 'replace', ...softer }), 'Done')
  await page.getByRole('textbox', { name: sedimentation.reviewTitle }).fill('Too strong?')
  await page.keyboard.press('Control+Enter')
  await buttonIn(page, sedimentation.keepProposalChange).click()
  await Promise.all([page.waitForEvent('close'), buttonIn(page, sedimentation.publish).click()])

  await expectNoteAtItsPassage()
  await app.page.getByRole('button', { name: 'Next page' }).click()
  await expect.poll(() => pageText(app.page)).not.toContain(PASSAGE)
  await closeReader(app.page)
})

it('finds the note by a question to the library, and jumps back to its passage', async () => {
  await button('Reading memory').click()
  await app.page.getByRole('tab', { name: 'Ask library' }).click()
  await shows('saved judgments')
  const supporting = [{ text: 'You hear a verdict in silence.', evidenceIds: ['e1'] }]
  server.queue(JSON.stringify({ judgments: [], supporting, opposingOrLimiting: [], gaps: [] }))
  await app.page.getByRole('textbox', { name: 'Your question' }).fill('verdict')
  await app.page.keyboard.press('Enter')
  await button('Understand and answer this question').click()
  await shows('You hear a verdict in silence.')

  await button('Back to source').first().click()
  await expectNoteAtItsPassage()
  await closeReader(app.page)
})

it('backs up, deletes the book and restores it', async () => {
  const backups = join(outside, 'backups')
  mkdirSync(backups)
  async function inDataSettings(folder: string, presses: string[], notice: string) {
    await button('Settings').click()
    await button('Data management').click()
    app.answerNextDialog(folder)
    for (const name of presses) await button(name).click()
    await shows(notice)
    await button('Library').click()
  }

  await inDataSettings(backups, ['Create complete backup'], 'Complete backup created')
  await button(`More actions: ${TITLE}`).click()
  await app.page.getByRole('menuitem', { name: /^Delete/ }).click()
  await button('Delete item').click()
  await itemCard(app.page, TITLE).waitFor({ state: 'detached' })
  const restore = ['Restore complete backup', 'Choose backup and restore']
  await inDataSettings(join(backups, ...readdirSync(backups)), restore, 'Complete backup restored')
  await itemCard(app.page, TITLE).waitFor()
})

it('is locked, restarted and unlocked, and all is there', async () => {
  await button('Settings').click()
  await button('General').click()
  await app.page.getByRole('checkbox', { name: 'Enable app lock' }).click()
  await enterPin('PIN')
  await enterPin('Confirm PIN')
  await button(/^Lock app/).click()
  await shows('App locked')
  await app.restart()
  await button('Slide to unlock').press('Enter')
  await enterPin('App lock PIN')

  await openBook(app.page, TITLE)
  await expectNoteAtItsPassage()
  await button('Open distillation actions').click()
  discussion = await discussionOpenedBy(app, () =>
    app.page.getByRole('menuitem', { name: 'Open discussion' }).click(),
  )
  await shows('The town has already decided.', discussion)
})
