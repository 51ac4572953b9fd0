// npm run bench -- import
//
// Imports a book, a PDF file, a web page and texts that are nearly as large as the application accepts. First in the
// application, to measure how long its main process is blocked. Then without it, to compare the time with what the
// parsers need alone.
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { init } from '@embedpdf/pdfium'
import { Readability } from '@mozilla/readability'
import { JSDOM } from 'jsdom'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { importEbookInWorker } from '#main/sources/ebook/ebook-import.ts'
import { readPdfFacts } from '#main/sources/pdf/pdf-engine.ts'
import { articleRecordFromPdfFile } from '#main/sources/pdf/pdf-import.ts'
import { articleRecordFromUrl } from '#main/sources/web/web-record.ts'
import type { VarelithDesktopApi } from '#preload/desktop-api.ts'
import { startApplication } from '#tests/app/support/application.ts'
import { articlePage, startArticleSite } from '#tests/fixtures/article-site.ts'
import { proseParagraphs } from '#tests/fixtures/epub.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { chooseFiles } from './support/chosen-files.ts'
import { largeBook, unzipAndParse } from './support/large-book.ts'
import { takeLongestTurn, WATCHED_MAIN } from './support/longest-turn.ts'
import { reportRatio, reportValue, time } from './support/measure.ts'
import { takeOverWindow } from './support/quiet-window.ts'

const book = largeBook()
const pdf = makeLargePdf()
const page = makeLargePage()
using site = await startArticleSite()
const pageUrl = site.serve('/report', page)

await measureTurns()
await compareWithParsers()

function makeLargePdf() {
  const lines = Array.from({ length: 36 }, (_, index) => ({
    text: `Line ${index + 1} of a long report on tides.`,
  }))
  return makePdf({ pages: Array.from({ length: 1000 }, () => ({ lines })), padding: 115 * 1024 * 1024 })
}

function makeLargePage(): string {
  const sections = Array.from({ length: 1300 }, (_, index) => {
    const text = proseParagraphs(10, index + 1).replaceAll(' garden ', ' <a href="/garden">garden</a> ')
    return `<section><h2 id="part-${index}">Part ${index}</h2>${text}</section>`
  })
  return articlePage('A long report', sections.join(''))
}

/** Reports the longest turn of the main process's event loop during each import. */
async function measureTurns(): Promise<void> {
  await using app = await startApplication({ entry: WATCHED_MAIN })
  const bookPath = join(app.userData, 'large.epub')
  const pdfPath = join(app.userData, 'large.pdf')
  await Promise.all([writeFile(bookPath, book), writeFile(pdfPath, pdf)])
  using window = await takeOverWindow(app)

  async function report(name: string, work: () => Promise<string>): Promise<void> {
    // Forgets the turns until now.
    await takeLongestTurn(app)
    const outcome = await work()
    const { ms, processorMs } = await takeLongestTurn(app)
    reportValue(`Longest turn, ${name}`, ms, `ms (${processorMs.toFixed(0)} ms computing; ${outcome})`, 50)
  }

  await chooseFiles(window, [bookPath, pdfPath])
  await report('book, PDF and page imported together', () => window.run(importChosenFiles, pageUrl))
  await chooseFiles(window, [bookPath])
  await report('the book imported again', () => window.run(importChosenFiles))
  await report('the book opened', () => window.run(openBook))
  for (const [language, sentence] of Object.entries({
    English: 'It’s high tide. ',
    Chinese: '潮水涨了又落。',
  })) {
    await report(`20 MB of ${language} text imported`, () =>
      window.run(importText, `${sentence.repeat(20)}\n`, 20_000_000),
    )
  }
}

async function compareWithParsers(): Promise<void> {
  const runs = 3
  reportRatio(
    'Book, 50 MB of text',
    await time(() => importEbookInWorker({ data: book, fileName: 'large.epub' }), runs),
    { name: 'unzip and parse', ms: await time(() => unzipAndParse(book), runs) },
    6,
  )
  reportRatio(
    'PDF, 120 MB',
    await time(() => articleRecordFromPdfFile({ data: pdf, fileName: 'large.pdf' }), runs),
    { name: 'PDFium alone', ms: await time(readPdfWithPdfium, runs) },
    3,
  )
  reportRatio(
    'Web page, 5 MB',
    await time(importPage, 1),
    { name: 'parse and extract', ms: await time(parseAndExtractPage, 1) },
    1.5,
  )
}

async function readPdfWithPdfium(): Promise<void> {
  const pdfium = await init({ wasmBinary: (await readFile(pdfiumWasmPath())).buffer })
  pdfium.PDFiumExt_Init()
  readPdfFacts(pdfium, pdf)
}

function importPage() {
  const browser = {
    userAgent: async () => 'Browser',
    renderPage: () => Promise.reject(new Error('Not needed')),
  }
  return articleRecordFromUrl(pageUrl, { browser, signal: new AbortController().signal })
}

function parseAndExtractPage(): void {
  const { window } = new JSDOM('', { url: pageUrl })
  new Readability(new window.DOMParser().parseFromString(page, 'text/html')).parse()
}

// These functions run in the window, so they can't use anything from this file. Each returns what came of its work.

/** Imports the chosen files, and the web page at `url` if there is one, all at once. */
async function importChosenFiles(url?: string): Promise<string> {
  const { article }: VarelithDesktopApi = Reflect.get(globalThis, 'varelithDesktop')
  const files: File[] = [...Reflect.get(globalThis, 'fileInput').files]
  const results = await Promise.all([
    ...files.map(async (file) => {
      const kind = file.name.endsWith('.pdf') ? 'pdf' : 'ebook'
      return article[kind].importFile({ data: await file.arrayBuffer(), fileName: file.name })
    }),
    ...(url ? [article.importUrl({ url })] : []),
  ])
  return results.map(({ status }) => status).join(', ')
}

/** Reads the book from the library, as its reader does. */
async function openBook(): Promise<string> {
  const { article }: VarelithDesktopApi = Reflect.get(globalThis, 'varelithDesktop')
  const [summary] = (await article.listLibrary({ source: 'ebook' })).articles
  return `${(await article.get(summary?.id ?? ''))?.ebook?.chapters.length} chapters`
}

async function importText(line: string, bytes: number): Promise<string> {
  const { article }: VarelithDesktopApi = Reflect.get(globalThis, 'varelithDesktop')
  const encoder = new TextEncoder()
  const data = encoder.encode(line.repeat(bytes / encoder.encode(line).length)).buffer
  const { items } = await article.text.prepareImport({
    kind: 'files',
    files: [{ fileName: 'long.txt', data }],
  })
  const drafts = items.flatMap((item) => (item.ok ? [{ ...item, title: item.suggestedTitle }] : []))
  const { articles } = await article.text.commitImport({ items: drafts })
  return `${articles[0]?.contentHtml?.length} characters`
}
