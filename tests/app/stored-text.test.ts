import { beforeAll, expect, it } from 'vitest'
import { makeEpub } from '#tests/fixtures/epub.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { highlightOn, storeArticles, webArticle } from '#tests/fixtures/web-articles.ts'
import { addBook, isExactlyMarked, openBook, selectInBook } from './support/ebook.ts'
import { importPdf, misfitOnInk, openPdfItem, pdfPage, redInk } from './support/pdf-reader.ts'
import {
  closeReader,
  drag,
  highlightSelection,
  isHighlighted,
  openItem,
  selectText,
  showLibraryInEnglish,
} from './support/reader.ts'
import { useApplication } from './support/use-application.ts'

const aided = `<p>Her opin\u00adion wasn’t asked on the <ruby>山<rp>(</rp><rt>やま</rt><rp>)</rp></ruby>路 home.</p>`

const app = useApplication()
storeArticles(app.userData, [webArticle('Aided', aided, [highlightOn(aided, '山(やま)路 home', 'Older')])])

const body = () => app.page.locator('.reader-article-body')

async function highlightedQuote(id: string) {
  await highlightSelection(app.page)
  const { annotations = [] } = (await app.desktop.article.get(id)) ?? {}
  return annotations.toSorted((a, b) => a.createdAt.localeCompare(b.createdAt)).at(-1)?.anchor.exact
}

async function searchFinds(query: string) {
  await app.page.keyboard.press('Control+f')
  await app.page.keyboard.insertText(query)
  await app.page.locator('.reader-highlight.is-search').first().waitFor()
  await app.page.keyboard.press('Escape')
}

beforeAll(() => showLibraryInEnglish(app))

it('keeps the lines of a text file apart, and Shift+Right passes their ends', async () => {
  const items = [{ title: 'Lines', format: 'plain', body: 'In the garden\nlay deep snow.' } as const]
  const [article] = (await app.desktop.article.text.commitImport({ items })).articles
  await app.page.reload()
  await openItem(app.page, 'Lines')
  await selectText(body(), 'the garden')
  for (let step = 0; step < 4; step++) await app.page.keyboard.press('Shift+ArrowRight')
  expect(await highlightedQuote(article?.id ?? '')).toBe('the garden\nlay')
  await searchFinds('garden lay')
  await closeReader(app.page)
})

it('leaves readings and soft hyphens on an article’s page only, and an older highlight in its place', async () => {
  await openItem(app.page, 'Aided')
  await expect.poll(() => isHighlighted(body(), '山路 home')).toBe(true)
  expect(await isHighlighted(body(), 'the 山')).toBe(false)
  expect((await body().locator('rt').boundingBox())?.width).toBeGreaterThan(10)
  await selectText(body(), 'opinion wasn’t')
  expect(await highlightedQuote('Aided')).toBe('opinion wasn’t')
  await searchFinds(`opinion wasn't asked on the 山路`)
  await closeReader(app.page)
})

it('does the same in a book', async () => {
  const { id, title } = await addBook(app, 'aided.epub', makeEpub({ chapters: [{ body: aided }] }))
  await openBook(app.page, title)
  await selectInBook(app.page, 'the 山路 home')
  expect(await highlightedQuote(id)).toBe('the 山路 home')
  await searchFinds(`Her opinion wasn't`)
  await app.page.keyboard.press('Control+f')
  await app.page.keyboard.press('Control+a')
  await app.page.keyboard.insertText('asked on')
  await expect.poll(() => isExactlyMarked(app.page, 'asked on', '.reader-highlight.is-search')).toBe(true)
  await closeReader(app.page)
})

it('quotes a PDF file as its sentence reads, and marks its glyphs', async () => {
  const texts = [
    'A line before it is di-',
    'vided in two as well.',
    'It raises many ques-',
    'tions that nobody',
    'could answer then',
  ]
  const lines = texts.map((text, row) => ({ text, x: 40, y: 250 - 16 * row, red: row > 1 }))
  const id = await importPdf(app, makePdf({ title: 'Printed', pages: [{ width: 300, height: 300, lines }] }))
  await app.page.reload()
  await openPdfItem(app.page, 'Printed')
  const { x, y, width, height } = await redInk(pdfPage(app.page, 1))
  await drag(app.page, { x, y: y + 2 }, { x: x + width, y: y + height - 3 })
  expect(await highlightedQuote(id)).toBe('It raises many questions that nobody could answer then')
  expect(await misfitOnInk(pdfPage(app.page, 1), '.reader-highlight:not(.is-temporary)')).toBeLessThan(12)
  await searchFinds('divided in two')
})
