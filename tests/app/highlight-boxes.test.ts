import { expect, it, onTestFinished } from 'vitest'
import { openCorePage } from '#tests/fixtures/core-page/open.ts'

it('measures one box a line, across inline elements and around translations', async () => {
  const core = await openCorePage()
  onTestFinished(() => core.close())
  await core.page.setContent(`<!doctype html><style>p { margin: 0 }</style>
    <main style="font: 20px/30px monospace; width: 10.5ch; margin: 40px"><p>aaaa <u>bb</u>bb cccc</p>
    <div data-reader-translation>translated</div>
    <p>dddd eeee</p></main>`)

  const lines = await core.page.locator('main').evaluate((article) => {
    const ignored = '[data-reader-translation]'
    const resolver = readingCore.prepareTextOffsetRangeResolver(article, ignored)
    const selected = resolver.range(2, resolver.text.indexOf(' eeee'))
    const whole = document.createRange()
    whole.selectNodeContents(article)
    const canvas = article.getBoundingClientRect()
    const columns = (pixels: number) => Math.round((pixels / canvas.width) * 10.5)
    return [selected ?? whole, whole].map((range) =>
      readingCore
        .rangeHighlightBoxes(range, canvas, 'box', ignored)
        .map((box) => `line ${Math.round(box.top / 30)}: ${columns(box.left)}+${columns(box.width)}`),
    )
  })
  expect(lines).toEqual([
    ['line 0: 2+7', 'line 1: 0+4', 'line 3: 0+4'],
    ['line 0: 0+9', 'line 1: 0+4', 'line 3: 0+9'],
  ])
})
