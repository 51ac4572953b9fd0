import { beforeAll, describe, expect, it } from 'vitest'
import { makePdf, type PdfLine, type PdfPage } from '#tests/fixtures/pdf.ts'
import {
  goToPage,
  importPdf,
  misfitOnInk,
  openPdfItem,
  pagesDrawn,
  pdfPage,
  pointsOn,
  redInk,
  setZoom,
} from './support/pdf-reader.ts'
import {
  drag,
  highlightSelection,
  selectionMenu,
  showLibraryInEnglish,
  writeOnSelection,
  type Point,
  type Rect,
} from './support/reader.ts'
import { useApplication } from './support/use-application.ts'

/** Lines 16 points apart; those that start with "*" are the red ones, which get selected. */
function column(texts: string[], { x = 40, y = 250, ...line }: Partial<PdfLine> = {}): PdfLine[] {
  return texts.map((text, row) => ({
    ...line,
    ...(line.upwards ? { x: x + 16 * row, y } : { x, y: y - 16 * row }),
    text: text.replace('*', ''),
    red: text.startsWith('*'),
  }))
}

type Stroke = (ink: Rect) => [Point, Point]
const forwards: Stroke = ({ x, y, width, height }) => [
  { x, y: y + 2 },
  { x: x + width, y: y + height - 3 },
]
const backwards: Stroke = (ink) => [forwards(ink)[1], forwards(ink)[0]]
const downwards: Stroke = ({ x, y, width, height }) => [
  { x: x + width / 2, y },
  { x: x + width / 2, y: y + height },
]

const three = (quote: string) => ['The line before', `*${quote}`, 'The line after it']
const cases: { name: string; page: PdfPage; quote: string; zoom: number; stroke?: Stroke }[] = [
  {
    name: 'in the left of two columns, released beside a short last line',
    page: {
      lines: [
        ...column([
          'The left column begins here',
          '*and goes on to its very edge,',
          '*then stops.',
          'A new paragraph fills the line.',
        ]),
        ...column(['The right one is as long', 'and stands close by,', 'line for line', 'to its end.'], {
          x: 210,
        }),
      ],
    },
    quote: 'and goes on to its very edge, then stops.',
    zoom: 135,
  },
  {
    name: 'on a cropped page',
    page: { crop: [25, 60, 380, 290], lines: column(three('cut to size')) },
    quote: 'cut to size',
    zoom: 50,
  },
  {
    name: 'on a page that is turned and cropped',
    page: {
      rotate: 90,
      crop: [30, 20, 300, 320],
      lines: column(three('upright again'), { x: 120, y: 60, upwards: true }),
    },
    quote: 'upright again',
    zoom: 200,
  },
  {
    name: 'standing sideways',
    page: { rotate: 90, lines: column(three('head on one side'), { x: 100 }) },
    quote: 'head on one side',
    zoom: 100,
    stroke: downwards,
  },
  {
    name: 'standing on its head',
    page: { rotate: 180, lines: column(three('upside down')) },
    quote: 'upside down',
    zoom: 115,
    stroke: backwards,
  },
  ...(
    [
      ['simplified', '读书是一种缓慢的艺术'],
      ['traditional', '讀書是一種緩慢的藝術'],
      ['japanese', 'ゆっくり本を読むノート'],
    ] as const
  ).map(([font, quote], index) => ({
    name: `in a ${font} font that the file leaves out`,
    page: { lines: column(['上一行', `*${quote}`, '下一行'], { font }) },
    quote,
    zoom: 75 + 50 * index,
  })),
  {
    name: 'after signs that are no letters',
    page: { lines: [...column(['CABDC'], { y: 266, font: 'mapped' }), ...column(three('still in step'))] },
    quote: 'still in step',
    zoom: 100,
    stroke: backwards,
  },
]
const plain = { lines: [...column(['one two three']), ...column(['four five six'], { y: 236 })] }
const PLAIN = cases.length + 1
const pages = [...cases.map(({ page }) => page), plain, { draw: '0.8 g 50 50 200 100 re f' }, plain]

const app = useApplication()
let articleId = ''

const SAVED = 'button.reader-highlight'
const stored = async () => (await app.desktop.article.get(articleId))?.annotations ?? []
const quotesOn = async (pageNumber: number) =>
  (await stored())
    .filter(({ anchor }) => 'pageIndex' in anchor && anchor.pageIndex === pageNumber - 1)
    .map(({ anchor }) => anchor.exact.replace(/\s+/g, ' '))

/** Expects the marks to fit the red text. They may be taller than its letters, but must not reach the next line. */
async function expectMarked(pageNumber: number, zoom: number) {
  const misfit = () => misfitOnInk(pdfPage(app.page, pageNumber), SAVED)
  await expect.poll(misfit).toBeLessThan(1 + (4.5 * zoom) / 100)
}

beforeAll(async () => {
  await app.resize(1300, 1000)
  const file = makePdf({
    title: 'Specimens',
    pages: pages.map((page) => ({ width: 400, height: 340, ...page })),
  })
  articleId = await importPdf(app, file)
  await showLibraryInEnglish(app)
  await openPdfItem(app.page, 'Specimens')
})

it.each(cases.map((entry, index) => ({ ...entry, pageNumber: index + 1 })))(
  'marks what is selected $name',
  async ({ pageNumber, quote, stroke = forwards, zoom }) => {
    await setZoom(app.page, zoom)
    await goToPage(app.page, pageNumber)
    await drag(app.page, ...stroke(await redInk(pdfPage(app.page, pageNumber))))
    await highlightSelection(app.page)
    expect(await quotesOn(pageNumber)).toEqual([quote])
    await expectMarked(pageNumber, zoom)
  },
)

it('keeps every mark on its words after a restart, at other zooms', async () => {
  await app.restart()
  await app.resize(1300, 1000)
  await openPdfItem(app.page, 'Specimens')
  for (const zoom of [60, 190]) {
    await setZoom(app.page, zoom)
    for (const index of cases.keys()) {
      await goToPage(app.page, index + 1)
      await expectMarked(index + 1, zoom)
    }
  }
})

describe('on a plain page', () => {
  // In its first line the words start at 40, 63 and 85 points and end at 113; the second line lies at 100.
  let at: (x: number, y?: number) => Point

  beforeAll(async () => {
    await setZoom(app.page, 100)
    await goToPage(app.page, PLAIN)
    const point = await pointsOn(pdfPage(app.page, PLAIN), 400)
    at = (x, y = 86) => point(x, y)
  })

  async function dragHandle(handle: 'start' | 'end', by: number) {
    const box = await app.page.locator(`.reader-selection-handle.is-${handle}`).boundingBox()
    if (!box) throw new Error('The selection has no handles')
    const knob = { x: box.x + box.width / 2, y: box.y + 6 }
    await drag(app.page, knob, { ...knob, x: knob.x + by })
  }

  it('moves the ends of a selection by their handles, also past each other', async () => {
    await drag(app.page, at(63), at(82))
    await dragHandle('end', 31)
    await dragHandle('end', -73)
    await dragHandle('end', 19)
    await writeOnSelection(app.page, 'Two of three')
    expect(await quotesOn(PLAIN)).toEqual(['one two'])
    await app.page.locator('.reader-note', { hasText: 'Two of three' }).waitFor()
  })

  it('starts a selection on a highlight, and offers a choice where two overlap', async () => {
    await drag(app.page, at(64), at(115))
    await highlightSelection(app.page)
    expect(await quotesOn(PLAIN)).toEqual(['one two', 'two three'])
    await app.page.mouse.click(at(72).x, at(72).y)
    await app.page.locator('.reader-highlight-choice-menu').getByRole('button', { name: 'one two' }).click()
    await app.page.locator('.reader-note.is-active', { hasText: 'Two of three' }).waitFor()
  })

  it('opens no highlight with the click that closes the menu', async () => {
    await drag(app.page, at(40, 100), at(100, 100))
    await selectionMenu(app.page).waitFor()
    await app.page.mouse.click(at(72).x, at(72).y)
    await selectionMenu(app.page).waitFor({ state: 'detached' })
    expect(await app.page.locator('.reader-highlight-choice-menu').count()).toBe(0)
  })

  it('takes the menu along with its page, out of view and back', async () => {
    await drag(app.page, at(40, 100), at(100, 100))
    await pagesDrawn(app.page)
    const before = await selectionMenu(app.page).boundingBox()
    await app.page.mouse.wheel(0, -1200)
    await selectionMenu(app.page).waitFor({ state: 'detached' })
    await pagesDrawn(app.page)
    await app.page.mouse.wheel(0, 1200)
    await expect.poll(() => selectionMenu(app.page).boundingBox()).toEqual(before)
  })

  it('refuses a selection that ends on another page', async () => {
    await drag(app.page, at(130, 86), at(100, 600))
    await app.page.getByText('Cross-page highlights are not supported.').waitFor()
    expect(await app.page.locator('.reader-selection-menu, .reader-highlight.is-temporary').count()).toBe(0)
  })

  it('selects nothing on a page without text', async () => {
    await drag(app.page, at(60, 450), at(200, 600))
    await pagesDrawn(app.page)
    expect(await selectionMenu(app.page).count()).toBe(0)
  })
})
