// npm run bench -- weread
import { startApplication } from '#tests/app/support/application.ts'
import { accountBook } from '#tests/fixtures/weread-account.ts'
import { rateLimited, startWeReadGateway, WEREAD_KEY } from '#tests/fixtures/weread-gateway.ts'
import { takeLongestTurn, WATCHED_MAIN } from './support/longest-turn.ts'
import { reportValue } from './support/measure.ts'

const usual = { chapters: 60, highlights: 70, thoughts: 12 }
const wellRead = { chapters: 1500, highlights: 3000, thoughts: 300 }
const gateway = await startWeReadGateway(
  Array.from({ length: 550 }, (_, number) => accountBook(number, number ? usual : wellRead)),
)
gateway.intercept = () => (gateway.requests.length === 1000 ? rateLimited : undefined)

await using app = await startApplication({
  entry: WATCHED_MAIN,
  env: { VARELITH_SERVICE_ORIGINS: JSON.stringify({ wereadGateway: gateway.origin }) },
})
const { weRead } = app.desktop
await weRead.saveSettings({ apiKey: WEREAD_KEY })

async function measure(name: string, work: () => Promise<unknown>): Promise<void> {
  await takeLongestTurn(app)
  const startedAt = performance.now()
  await work()
  reportValue(name, performance.now() - startedAt, 'ms')
  reportValue('  longest turn', (await takeLongestTurn(app)).ms, 'ms', 50)
}

await measure('First sync of 550 books, with a rate limit of 5 s', () => weRead.sync())
await measure('The same again', () => weRead.sync())
await measure('Sync of one book with 3,300 notes', () => weRead.syncBook('800000'))
await measure('Reading that book', () => weRead.getBook('800000'))
gateway.books = []
await measure('Sync that removes all', () => weRead.sync())
gateway.close()
