// npm run bench -- notes
import { startApplication } from '#tests/app/support/application.ts'
import { openDiscussion } from '#tests/app/support/discussion.ts'
import { openItem, showLibraryInEnglish } from '#tests/app/support/reader.ts'
import { proseParagraphs } from '#tests/fixtures/epub.ts'
import { makeAnnotation, makeComment } from '#tests/fixtures/library-records.ts'
import { takeLongestTurn, WATCHED_MAIN } from './support/longest-turn.ts'
import { median, reportValue } from './support/measure.ts'

const CHARACTERS = 2_000_000
const HIGHLIGHTS = 300
const WINDOWS = 4
const SAVES = 30

await using app = await startApplication({ entry: WATCHED_MAIN })
const { article } = app.desktop
const body = proseParagraphs(CHARACTERS / 300).replaceAll(/<\/?p>/g, '')
const imported = await article.text.commitImport({ items: [{ title: 'Tides', format: 'plain', body }] })
const articleId = imported.articles[0]?.id ?? ''
const annotations = Array.from({ length: HIGHLIGHTS }, (_, index) => {
  const start = index * 5000
  const exact = body.slice(start, start + 60).replaceAll('\n', ' ')
  return makeAnnotation(`note_${index}`, {
    anchor: { exact, prefix: '', suffix: '', start, end: start + exact.length },
    comments: [makeComment(`first_${index}`, { content: 'A first thought. '.repeat(10) })],
  })
})
for (const annotation of annotations) await article.saveAnnotation({ articleId, annotation })

await showLibraryInEnglish(app)
await openItem(app.page, 'Tides')
await reportSave('the reader alone')
for (const { id } of annotations.slice(0, WINDOWS)) await openDiscussion(app, { articleId, annotationId: id })
await reportSave(`${WINDOWS} more windows`)

async function reportSave(shownBy: string): Promise<void> {
  const turns: number[] = []
  for (let save = 0; save < SAVES; save++) {
    const comment = makeComment(`${shownBy}_${save}`, { content: 'A thought that came later.' })
    await app.page.waitForTimeout(100)
    await takeLongestTurn(app)
    await article.saveComment({ articleId, annotationId: `note_${save}`, comment })
    turns.push((await takeLongestTurn(app)).processorMs)
  }
  reportValue(`A comment saved, shown by ${shownBy}`, median(turns), 'ms', 5)
}
