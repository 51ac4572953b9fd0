import { readFile } from 'node:fs/promises'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { init } from '@embedpdf/pdfium'
import { Readability } from '@mozilla/readability'
import { JSDOM } from 'jsdom'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { importEbookFile, importPdfFile } from '#main/articles/import/file-imports.ts'
import { saveWebArticle } from '#main/articles/web/web-import.ts'
import { articleRecordFromUrl } from '#main/articles/web/web-record.ts'
import { importEbookInWorker } from '#main/ebooks/ebook-import.ts'
import { readPdfFacts } from '#main/pdf/pdf-engine.ts'
import { articleRecordFromPdfFile } from '#main/pdf/pdf-import.ts'
import * as store from '#main/store/store-articles.ts'
import { articlePage, startArticleSite } from '#tests/fixtures/article-site.ts'
import { openFreshLibrary } from '#tests/fixtures/database.ts'
import { proseParagraphs } from '#tests/fixtures/epub.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { largeBook, unzipAndParse } from './support/large-book.ts'
import { reportRatio, reportValue, time } from './support/measure.ts'

const RUNS = 3

const book = largeBook()
const lines = Array.from({ length: 36 }, (_, index) => ({
  text: `Line ${index + 1} of a long report on tides.`,
}))
const pdf = makePdf({ pages: Array.from({ length: 1000 }, () => ({ lines })), padding: 115 * 1024 * 1024 })
const sections = Array.from({ length: 1300 }, (_, index) => {
  const text = proseParagraphs(10, index + 1).replaceAll(' garden ', ' <a href="/garden">garden</a> ')
  return `<section><h2 id="part-${index}">Part ${index}</h2>${text}</section>`
})
const page = articlePage('A long report', sections.join(''))
using site = await startArticleSite()
const pageUrl = site.serve('/report', page)

const browser = {
  userAgent: async () => 'Browser',
  renderPage: () => Promise.reject(new Error('Not needed')),
}
const importPage = () => articleRecordFromUrl(pageUrl, { browser, signal: new AbortController().signal })
const importBook = () => importEbookInWorker({ data: book, fileName: 'large.epub' })
const importPdf = () => articleRecordFromPdfFile({ data: pdf, fileName: 'large.pdf' })

async function pdfiumAlone() {
  const pdfium = await init({ wasmBinary: (await readFile(pdfiumWasmPath())).buffer })
  pdfium.PDFiumExt_Init()
  readPdfFacts(pdfium, pdf)
}

function parseAndExtract() {
  const { window } = new JSDOM('', { url: pageUrl })
  new Readability(new window.DOMParser().parseFromString(page, 'text/html')).parse()
}

async function longestTurn(work: () => Promise<unknown>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await work()
  delay.disable()
  return delay.max / 1e6
}

const library = openFreshLibrary()
const turn = await longestTurn(() =>
  Promise.all([
    importEbookFile({ data: book, fileName: 'large.epub' }, store),
    importPdfFile({ data: pdf, fileName: 'large.pdf' }, store),
    importPage().then((record) => saveWebArticle(record, store)),
  ]),
)
library.dispose()
reportValue('Longest turn, all three imported together', turn, 'ms', 50)

reportRatio(
  'Book, 50 MB of text',
  await time(importBook, RUNS),
  { name: 'unzip and parse', ms: await time(() => unzipAndParse(book), RUNS) },
  6,
)
reportRatio(
  'PDF, 120 MB',
  await time(importPdf, RUNS),
  { name: 'PDFium alone', ms: await time(pdfiumAlone, RUNS) },
  3,
)
reportRatio(
  'Web page, 5 MB',
  await time(importPage, 1),
  { name: 'parse and extract', ms: await time(parseAndExtract, 1) },
  1.5,
)
