import { startApplication } from '#tests/app/support/application.ts'
import { importDiscussedText } from '#tests/app/support/discussion.ts'
import { openDistillation, reviewTurn } from '#tests/app/support/distillation.ts'
import { connectModelServer } from '#tests/app/support/models.ts'
import { settled, showLibraryInEnglish } from '#tests/app/support/reader.ts'
import { startModelServer } from '#tests/fixtures/model-server.ts'
import { reportValue } from './support/measure.ts'
import { slowestKey } from './support/slowest-key.ts'

const DRAFT_LENGTH = 20_000
const paragraph = (n: number) =>
  `Point ${n}: ${'记住一句话的办法，是和它吵一架。To keep a line, argue. '.repeat(5)}\n\n`

await using app = await startApplication()
await using server = await startModelServer()
await showLibraryInEnglish(app)
await connectModelServer(app, server)
const [ids] = await importDiscussedText(app, 'Essay', [[]])
if (!ids) throw new Error('The highlight was not saved')

const page = await openDistillation(app, ids)
const draft = Array.from({ length: 200 }, (_, n) => paragraph(n)).join('')
await page.getByRole('textbox', { name: 'Distillation draft' }).fill(draft.slice(0, DRAFT_LENGTH))
await reportKeys('in a draft of 20,000 characters')

const cuts = Array.from({ length: 6 }, (_, n) => `Point ${n * 15}:`)
server.queue(
  reviewTurn(
    ...cuts.map((targetText) => ({ type: 'proposal', kind: 'delete', title: 'Cut', targetText }) as const),
  ),
)
await page.getByRole('button', { name: 'Send' }).click()
await page.getByRole('button', { name: 'Next change' }).waitFor()
await page.getByRole('textbox', { name: 'Review discussion' }).focus()
await reportKeys('in the review box beside its preview')
await page.getByRole('button', { name: 'Next change' }).focus()
await reportKeys('going to the next change', ' ')
await page.getByRole('button', { name: 'Keep' }).first().focus()
await reportKeys('keeping a change', ' ')

async function reportKeys(when: string, text?: string) {
  await settled(page)
  reportValue(`Slowest key to paint ${when}`, await slowestKey(page, text), 'ms', 50)
}
