import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { sedimentation } from '#renderer/app/texts/en/sedimentation.ts'
import { articlePage, startArticleSite } from '#tests/fixtures/article-site.ts'
import { makeEpub, proseParagraphs } from '#tests/fixtures/epub.ts'
import { startModelServer } from '#tests/fixtures/model-server.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { discussionOpenedBy } from './support/discussion.ts'
import { reviewTurn } from './support/distillation.ts'
import { isExactlyMarked, openBook, pageText, selectInBook } from './support/ebook.ts'
import { openPdfItem, pageCounter } from './support/pdf-reader.ts'
import {
  closeReader,
  highlightSelection,
  isHighlighted,
  itemCard,
  openItem,
  selectText,
  writeOnSelection,
} from './support/reader.ts'
import { step } from './support/step.ts'
import { useApplication } from './support/use-application.ts'

const app = useApplication({
  firstRun: true,
  entry: join(import.meta.dirname, 'support/own-keychain-main.ts'),
})
const server = await startModelServer()
const site = await startArticleSite()
const outside = mkdtempSync(join(tmpdir(), 'varelith-test-'))
afterAll(async () => {
  await server.close()
  site[Symbol.dispose]()
  rmSync(outside, { recursive: true })
})

const TITLE = 'The Crossing'
const PASSAGE = 'nobody on the quay waved'
const NOTE = 'Silence can be a verdict.'
const { button } = app
const buttonIn = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const shows = (text: string, page = app.page) =>
  page.getByText(text).filter({ visible: true }).first().waitFor()
const sentToModel = () => JSON.stringify(server.requests.at(-1)?.messages)
let discussion: Page

async function expectNoteAtItsPassage() {
  await expect.poll(() => pageText(app.page)).toContain(PASSAGE)
  await expect.poll(() => isExactlyMarked(app.page, PASSAGE)).toBe(true)
  await app.page.locator('.reader-note', { hasText: NOTE }).waitFor()
}

async function enterPin(field: string) {
  await app.page.locator(`input[aria-label="${field}"]:focus`).waitFor()
  await app.page.keyboard.type('2468')
}

it('serves a user from the first start to the return after a lock', { timeout: 900_000 }, async () => {
  await step('starts for the first time, and takes in a book, a PDF file and a web page', async () => {
    const epub = join(outside, 'crossing (1).epub')
    const pdf = join(outside, 'report v3 final.pdf')
    const chapters = [
      { title: 'Before', body: '<p>It had rained.</p>' },
      { title: 'Harbour', body: `<p>The ferry left, and ${PASSAGE}.</p>${proseParagraphs(20)}` },
    ]
    writeFileSync(epub, makeEpub({ title: TITLE, chapters }))
    const pages = ['The pond fills.', 'The gate shuts itself.'].map((text) => ({ lines: [{ text }] }))
    writeFileSync(pdf, makePdf({ pages }))
    const address = site.serve('/mills', articlePage('Tide mills'))

    await button('跳过').click()
    await app.page.getByRole('radio', { name: 'English' }).click()
    await button(/^Import an ebook/).click()
    await app.page.locator('.import-dialog input[type=file]').setInputFiles(epub)
    await button(`Open ${TITLE}`).waitFor()
    await button('Done').click()
    await itemCard(app.page, TITLE).waitFor()

    const add = async (kind: string) => {
      await button('Add content').click()
      await app.page.getByRole('menuitem', { name: kind }).click()
    }
    await add('PDF document')
    await app.page.locator('.import-dialog input[type=file]').setInputFiles(pdf)
    await button('Done').click()
    await add('Add web article')
    await app.page.getByRole('dialog').getByRole('textbox').fill(address)
    await app.page.keyboard.press('Enter')
    await itemCard(app.page, 'Tide mills').waitFor()
  })

  await step('highlights a passage of the web page', async () => {
    await openItem(app.page, 'Tide mills')
    const body = app.page.locator('.reader-article-body')
    await selectText(body, 'Passage 1.1')
    await highlightSelection(app.page)
    await expect.poll(() => isHighlighted(body, 'Passage 1.1')).toBe(true)
    await closeReader(app.page)
  })

  await step('connects a provider, after a mistake in its address', async () => {
    await button('Assistants').click()
    await button('Configure models & routing').click()
    await button(/^Add model provider/).click()
    await button(/^OpenRouter/).click()
    const address = app.page.getByLabel('Base URL', { exact: true })
    await address.fill('http://127.0.0.1:2/v1')
    await app.page.getByLabel('API Key', { exact: true }).fill('sk-typed')
    await button('Test').click()
    await shows('Nothing answers at 127.0.0.1:2.')
    await address.fill(`${server.origin}/v1`)
    await button('Test').click()
    await shows('Test succeeded')
    await button('Save').click()
    await app.page.getByRole('combobox', { name: 'Default model provider' }).click()
    await app.page.getByRole('option', { name: /OpenRouter/ }).click()
    await shows('Used')
    await button('Library').click()
  })

  await step('asks about the page on screen, which the companion reads before it answers', async () => {
    await openPdfItem(app.page, 'report v3 final')
    await button('Next page').click()
    await expect.poll(() => pageCounter(app.page).textContent()).toBe('2 / 2')
    await button('Open reader Q&A').click()
    server.queue(({ messages }) => {
      const fromBlockId = /段落 (b\d+)/.exec(messages.at(-1)?.text ?? '')?.[1]
      return { toolCalls: [{ name: 'read_article', arguments: { fromBlockId } }] }
    }, 'The water pushes it.')
    await app.page.getByRole('textbox', { name: 'Reader Q&A content' }).fill('How?')
    await app.page.keyboard.press('Enter')
    await shows('The water pushes it.')
    expect(sentToModel()).toContain('The gate shuts itself.')
    expect(sentToModel()).not.toContain('The pond fills.')
    await closeReader(app.page)
  })

  await step('writes on a passage, and a companion answers in its discussion', async () => {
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
    expect(sentToModel()).toContain(PASSAGE)
    expect(sentToModel()).toContain('Why this silence?')
  })

  await step('distils the discussion, has the draft reviewed and publishes it', async () => {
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
    for (const known of [PASSAGE, 'Why this silence?', 'Silence is a verdict.', 'Too strong?'])
      expect(sentToModel()).toContain(known)
    await Promise.all([page.waitForEvent('close'), buttonIn(page, sedimentation.publish).click()])

    await expectNoteAtItsPassage()
    await app.page.getByRole('button', { name: 'Next page' }).click()
    await expect.poll(() => pageText(app.page)).not.toContain(PASSAGE)
    await closeReader(app.page)
  })

  await step('finds the note by a question to the library, and jumps back to its passage', async () => {
    await button('Reading memory').click()
    await app.page.getByRole('tab', { name: 'Ask library' }).click()
    await shows('saved judgments')
    const supporting = [{ text: 'You hear a verdict in silence.', evidenceIds: ['e1'] }]
    server.queue(JSON.stringify({ judgments: [], supporting, opposingOrLimiting: [], gaps: [] }))
    await app.page.getByRole('textbox', { name: 'Your question' }).fill('verdict')
    await app.page.keyboard.press('Enter')
    await button('Understand and answer this question').click()
    await shows('You hear a verdict in silence.')
    expect(sentToModel()).toContain(NOTE)

    await button('Back to source').first().click()
    await expectNoteAtItsPassage()
    await closeReader(app.page)
  })

  await step('backs up, deletes the book and restores it', async () => {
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

  await step('is locked, restarted and unlocked, and all is there', async () => {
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
})
