import { setTimeout as sleep } from 'node:timers/promises'
import { createApplication } from '#tests/app/support/application.ts'
import {
  closeReader,
  openItem,
  selectText,
  settled,
  showLibraryInEnglish,
} from '#tests/app/support/reader.ts'
import { startWebSite } from '#tests/app/support/web-site.ts'
import {
  highlightOn,
  longText,
  paragraphOpening,
  storeArticles,
  webArticle,
} from '#tests/fixtures/web-articles.ts'
import { compareInTurns, median, reportValue } from './support/measure.ts'
import { preparePlainPage } from './support/plain-page.ts'

const HIGHLIGHTS = 1000
const TITLE = 'A long article'
const html = longText(HIGHLIGHTS)
const highlights = Array.from({ length: HIGHLIGHTS }, (_, n) =>
  highlightOn(
    html,
    paragraphOpening(n),
    n % 2 ? `A thought on paragraph ${n}, long enough for a second line.` : '',
  ),
)

await using app = createApplication()
storeArticles(app.userData, [webArticle(TITLE, html, highlights)])
await app.start()
await showLibraryInEnglish(app)
const { page } = app

await measureOpening()
await openItem(page, TITLE)
await measureScrolling()
await measureTyping()

/** From the click on the card to the first frame that shows text, highlights and notes. */
async function measureOpening(): Promise<void> {
  async function openInReader() {
    await sleep(1000)
    await using opened = await page.evaluateHandle(() => ({
      ms: new Promise<number>((resolve) => {
        const watch = (clickedAt: number) =>
          requestAnimationFrame(() => {
            if (document.querySelector('.reader-note'))
              setTimeout(() => resolve(performance.now() - clickedAt))
            else watch(clickedAt)
          })
        addEventListener('click', ({ timeStamp }) => watch(timeStamp), { capture: true, once: true })
      }),
    }))
    await openItem(page, TITLE)
    const ms = await opened.evaluate((measured) => measured.ms)
    await closeReader(page)
    return ms
  }

  await using plain = await preparePlainPage()
  using site = await startWebSite((_request, response) =>
    response.end(`<!doctype html><body style="max-width: 750px; font: 20px/1.78 serif">${html}<script>
      requestAnimationFrame(() => setTimeout(() => fetch(location.hash.slice(1) + '/?' + performance.now(), { mode: 'no-cors' })))
    </script>`),
  )
  const visit = `new Promise(() => setTimeout(() => (location.href = '${site.url}/#' + location.origin), 1000))`

  reportValue('First opening, with code and fonts to load', await openInReader(), 'ms')
  const floor = { name: 'the same HTML in a plain page', measure: () => plain.run(visit) }
  await compareInTurns('Open 300,000 characters, 1,000 highlights', openInReader, floor, 2, 5)
}

async function measureScrolling(): Promise<void> {
  await using frames = await page.evaluateHandle(() => {
    const times: number[] = []
    const note = (time: number) => times.push(time) < 5000 && requestAnimationFrame(note)
    requestAnimationFrame(note)
    return times
  })
  await page.mouse.move(400, 400)
  for (const [turns, pixels] of [
    [200, 100],
    [100, 1200],
    [100, -600],
  ] as const) {
    for (let turn = 0; turn < turns; turn++) await page.mouse.wheel(0, pixels)
  }
  await settled(page)
  const times = await frames.jsonValue()
  const lengths = times.slice(1).map((time, i) => time - (times[i] ?? time))
  reportValue('Scrolling, median frame', median(lengths), 'ms')
  reportValue(`Scrolling, longest of ${lengths.length} frames`, Math.max(...lengths), 'ms', 50)
}

async function measureTyping(): Promise<void> {
  const body = page.locator('.reader-article-body')
  const paragraph = body.locator('p').nth(500)
  await paragraph.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  await settled(page)
  await selectText(paragraph, (await paragraph.innerText()).slice(100, 160).trim())
  await page.keyboard.press('a')
  await page.locator('.reader-composer').getByRole('textbox').click()
  await settled(page)

  await using slowKeys = await page.evaluateHandle(() => {
    // The browser reports no event under 16 ms.
    const durations = [16]
    const options = { type: 'event', durationThreshold: 16 }
    new PerformanceObserver((list) =>
      durations.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe(options)
    return durations
  })
  await page.keyboard.type('What we remember of a book is mostly what we argued with. '.repeat(3), {
    delay: 60,
  })
  await settled(page)
  reportValue(
    'Typing in the composer, slowest key to paint',
    Math.max(...(await slowKeys.jsonValue())),
    'ms',
    50,
  )
}
