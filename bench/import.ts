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
import { largeBook, unzipAndParse } from './support/large-book.ts'
import { takeLongestTurn, WATCHED_MAIN } from './support/longest-turn.ts'
import { reportRatio, reportValue, time } from './support/measure.ts'
import { takeOverWindow } from './support/quiet-window.ts'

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

/** Runs in the window, which takes the files from a file input as the import dialog does. */
async function importInWindow(kinds: ('ebook' | 'pdf')[], url?: string): Promise<string> {
  const { article }: VarelithDesktopApi = Reflect.get(globalThis, 'varelithDesktop')
  const files: File[] = [...Reflect.get(globalThis, 'chosen').files]
  const results = await Promise.all([
    ...kinds.map(async (kind) => {
      const file = files[kind === 'ebook' ? 0 : 1]
      if (!file) throw new Error(`No ${kind} was chosen`)
      return article[kind].importFile({ data: await file.arrayBuffer(), fileName: file.name })
    }),
    ...(url ? [article.importUrl({ url })] : []),
  ])
  return results.map(({ status }) => status).join(', ')
}

async function readBookInWindow(): Promise<string> {
  const { article }: VarelithDesktopApi = Reflect.get(globalThis, 'varelithDesktop')
  const [summary] = (await article.listLibrary({ source: 'ebook' })).articles
  return `${(await article.get(summary?.id ?? ''))?.ebook?.chapters.length} chapters`
}

async function importTextInWindow(line: string, bytes: number): Promise<string> {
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

async function measureTurns(): Promise<void> {
  await using app = await startApplication({ entry: WATCHED_MAIN })
  const files = [join(app.userData, 'large.epub'), join(app.userData, 'large.pdf')] as const
  await Promise.all([writeFile(files[0], book), writeFile(files[1], pdf)])
  using window = await takeOverWindow(app)
  const { result: input } = await window.send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `chosen = Object.assign(document.createElement('input'), { type: 'file', multiple: true })`,
  })
  await window.send('DOM.setFileInputFiles', { objectId: input.objectId, files })

  async function report(name: string, work: () => Promise<string>): Promise<void> {
    await takeLongestTurn(app)
    const outcome = await work()
    const { ms, processorMs } = await takeLongestTurn(app)
    reportValue(`Longest turn, ${name}`, ms, `ms (${processorMs.toFixed(0)} ms computing; ${outcome})`, 50)
  }
  await report('all three imported together', () => window.run(importInWindow, ['ebook', 'pdf'], pageUrl))
  await report('the book imported again', () => window.run(importInWindow, ['ebook']))
  await report('the book read for its reader', () => window.run(readBookInWindow))
  for (const [language, sentence] of Object.entries({
    English: 'It’s high tide. ',
    Chinese: '潮水涨了又落。',
  })) {
    await report(`20 MB of ${language} text imported`, () =>
      window.run(importTextInWindow, `${sentence.repeat(20)}\n`, 20_000_000),
    )
  }
}

await measureTurns()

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
