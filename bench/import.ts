import { readFile } from 'node:fs/promises'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { inflateRawSync } from 'node:zlib'
import { init } from '@embedpdf/pdfium'
import { Parser } from 'htmlparser2'
import { readCentralDirectory } from '#core/ebook/zip/central-directory.ts'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { importEbookInWorker } from '#main/ebooks/ebook-import.ts'
import { stageEbookSourceFile } from '#main/ebooks/ebook-source-file.ts'
import { readPdfFacts } from '#main/pdf/pdf-engine.ts'
import { articleRecordFromPdfFile } from '#main/pdf/pdf-import.ts'
import { stagePdfSourceAssets } from '#main/pdf/pdf-source-file.ts'
import { openFreshLibrary } from '#tests/fixtures/database.ts'
import { makeEpub, proseParagraphs } from '#tests/fixtures/epub.ts'
import { makePdf } from '#tests/fixtures/pdf.ts'
import { reportRatio, reportValue, time } from './support/measure.ts'

const RUNS = 3

const book = makeEpub({
  chapters: Array.from({ length: 500 }, (_, index) => ({
    title: `Chapter ${index + 1}`,
    body: proseParagraphs(330, index + 1),
  })),
})
const lines = Array.from({ length: 36 }, (_, index) => ({
  text: `Line ${index + 1} of a long report on tides.`,
}))
const pdf = makePdf({ pages: Array.from({ length: 1000 }, () => ({ lines })), padding: 115 * 1024 * 1024 })

const importBook = () => importEbookInWorker({ data: book, fileName: 'large.epub' })
const importPdf = () => articleRecordFromPdfFile({ data: pdf, fileName: 'large.pdf' })

function unzipAndParse() {
  for (const { method, dataStart, dataEnd } of readCentralDirectory(book) ?? []) {
    if (method !== 0) new Parser({}).end(inflateRawSync(book.subarray(dataStart, dataEnd)).toString())
  }
}

async function pdfiumAlone() {
  const pdfium = await init({ wasmBinary: (await readFile(pdfiumWasmPath())).buffer })
  pdfium.PDFiumExt_Init()
  readPdfFacts(pdfium, pdf)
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
    importBook().then(async ({ id }) => (await stageEbookSourceFile(id, book)).commit()),
    importPdf().then(async ({ article, thumbnail }) =>
      (await stagePdfSourceAssets(article.id, pdf, thumbnail)).commit(),
    ),
  ]),
)
library.dispose()
reportValue('Longest turn, book and PDF read and staged', turn, 'ms', 50)

reportRatio(
  'Book, 50 MB of text',
  await time(importBook, RUNS),
  { name: 'unzip and parse', ms: await time(unzipAndParse, RUNS) },
  6,
)
reportRatio(
  'PDF, 120 MB',
  await time(importPdf, RUNS),
  { name: 'PDFium alone', ms: await time(pdfiumAlone, RUNS) },
  3,
)
