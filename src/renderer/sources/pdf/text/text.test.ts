import { describe, expect, it, vi } from 'vitest'
import { createUserAnnotation } from '#core/reader/annotations.ts'
import type { PdfBookmark } from '#renderer/sources/pdf/engine/pdf-file.ts'
import { createPdfTextAnchor } from '#shared/text-anchor.ts'
import { defaultUserProfile } from '#shared/user-profile.ts'
import { pdfiumBookmarkTocItems, pdfiumTocAnnotationStats } from './bookmark-toc.ts'
import { createPageTexts } from './page-texts.ts'
import { buildPdfTextDocument, spanOnPage } from './text-document.ts'

const pageTexts = ['One, begun', '', 'still one. Two, begun']
const textDocument = buildPdfTextDocument(pageTexts, (page) => `Page ${page}`)

it('finds a span of the whole text on its page, unless it reaches into a header line', () => {
  const spanOf = (quote: string) => {
    const start = textDocument.text.indexOf(quote)
    return spanOnPage(textDocument, { start, end: start + quote.length })
  }
  expect(textDocument.text).toBe('Page 1\nOne, begun\n\nPage 2\n\n\nPage 3\nstill one. Two, begun')
  expect(spanOf('Two')).toEqual({ pageIndex: 2, start: 11, end: 14 })
  expect(spanOf('3\nstill')).toBeNull()
})

describe('bookmarks', () => {
  const bookmark = (title: string, pageIndex: number | null, ...children: PdfBookmark[]) => ({
    title,
    pageIndex,
    children,
  })

  it('become the contents from the shallowest level that has titles and pages', () => {
    const outline = [
      bookmark('Book', null, bookmark(' A ', 0, bookmark('deeper', 1)), bookmark('B', 0)),
      bookmark(' ', 4, bookmark('C', 4)),
    ]
    expect(pdfiumBookmarkTocItems(outline, 9)).toEqual([
      { index: 0, text: 'A', depth: 1, start: 0, end: 4 },
      { index: 1, text: 'B', depth: 1, start: 0, end: 4 },
      { index: 2, text: 'C', depth: 1, start: 4, end: 9 },
    ])
  })

  it('count a note above a title for the chapter before, once the text is known', () => {
    const items = pdfiumBookmarkTocItems([bookmark('One', 0), bookmark('Two', 2)], 3)
    const page = { pageIndex: 2, pageText: pageTexts[2] ?? '', pageWidth: 1, pageHeight: 1, rects: [] }
    const note = createUserAnnotation(
      createPdfTextAnchor({ ...page, start: 0, end: 5 }),
      defaultUserProfile,
      '',
    )
    const counts = [null, textDocument].map((known) =>
      [...pdfiumTocAnnotationStats(items, [note], () => 'red', known).values()].map(({ count }) => count),
    )
    expect(counts).toEqual([
      [0, 1],
      [1, 0],
    ])
  })
})

describe('page texts', () => {
  function openFile() {
    const pageText = vi.fn((pageIndex: number) => Promise.resolve(`text ${pageIndex}`))
    const pages = Array.from({ length: 4 }, () => ({ width: 1, height: 1 }))
    return { pageText, texts: createPageTexts({ pages, pageText, pageGeometry: async () => ({ runs: [] }) }) }
  }

  it('are read once, and again after a failure', async () => {
    const { pageText, texts } = openFile()
    pageText.mockRejectedValueOnce(new Error('busy'))
    await expect(texts.text(2)).rejects.toThrow('busy')
    await texts.text(1)
    expect(await texts.all(new AbortController().signal)).toEqual(['text 0', 'text 1', 'text 2', 'text 3'])
    expect(pageText.mock.calls.flat()).toEqual([2, 1, 0, 2, 3])
  })

  it('stop being read when the reader closes', async () => {
    const { pageText, texts } = openFile()
    const run = new AbortController()
    const all = texts.all(run.signal)
    run.abort()
    await expect(all).rejects.toThrow('aborted')
    expect(pageText.mock.calls.flat()).toEqual([0, 1])
  })
})
