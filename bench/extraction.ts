import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { decodeHTML } from 'entities'
import { SOFT_HYPHEN } from '#core/page/reading-aids.ts'
import { createPageExtractor } from '#main/sources/web/page-extractor.ts'
import { compare, type MarkedPage, readMarkedPages, scoreOf } from './extraction/marked-pages.ts'
import { median, percentile } from './support/measure.ts'

const WORKERS = 2

const folder = process.argv[2] ?? ''
if (!existsSync(join(folder, 'pages.json'))) {
  console.error('Usage: npm run bench -- extraction <folder of marked pages>')
  process.exit(1)
}

const inlineTag = /<\/?(?:a|abbr|b|bdi|code|del|em|i|ins|mark|q|ruby|s|small|span|strong|sub|sup|u)\b[^>]*>/g
const textOfHtml = (html: string) =>
  decodeHTML(
    html
      .replace(/<r[tp]>[^<]*/g, '')
      .replace(inlineTag, '')
      .replace(/<[^>]*>/g, ' '),
  ).replaceAll(SOFT_HYPHEN, '')
const countOf = (html: string, tag: RegExp) => html.match(tag)?.length ?? 0

async function measure(page: MarkedPage, extractor: ReturnType<typeof createPageExtractor>) {
  const start = performance.now()
  const { content, url } = page
  const found = await extractor
    .extract({ content, url, isPrivate: false }, new AbortController().signal)
    .catch((error: unknown) => console.error(page.id, String(error)))
  const contentHtml = found?.contentHtml ?? ''
  return {
    page,
    ms: performance.now() - start,
    counts: compare(page, textOfHtml(contentHtml)),
    pictures: countOf(contentHtml, /<img /g),
    listItems: countOf(contentHtml, /<li\b/g),
    hasTitle: page.title === undefined ? undefined : found?.facts.title === page.title,
  }
}

const waiting = readMarkedPages(folder).values()
const results = await Promise.all(
  Array.from({ length: WORKERS }, async () => {
    const extractor = createPageExtractor()
    const own = []
    for (const page of waiting) own.push(await measure(page, extractor))
    return own
  }),
)

const share = (value: number) => value.toFixed(4)
for (const [set, pages] of Map.groupBy(results.flat(), ({ page }) => page.set)) {
  const { precision, recall, f1 } = scoreOf(pages)
  const total = (part: 'pictures' | 'listItems') => pages.reduce((sum, one) => sum + one[part], 0)
  const titled = pages.filter(({ hasTitle }) => hasTitle !== undefined)
  const times = pages.map(({ ms }) => ms)
  const figures = [
    `precision ${share(precision)}`,
    `recall ${share(recall)}`,
    `F1 ${share(f1)}`,
    `${total('pictures')} pictures`,
    `${total('listItems')} list items`,
    ...(titled.length > 0
      ? [`${titled.filter(({ hasTitle }) => hasTitle).length} of ${titled.length} titles`]
      : []),
    `median ${median(times).toFixed(0)} ms`,
    `slowest twentieth ${percentile(times, 0.95).toFixed(0)} ms`,
  ]
  console.log(`${set} (${pages.length} pages): ${figures.join(', ')}`)
}
process.exit()
