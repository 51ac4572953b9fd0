import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as sleep } from 'node:timers/promises'
import { refreshModelPrices } from '#main/assistants/prices/refresh.ts'
import { closeDatabase, getDatabase } from '#main/db/connection.ts'
import { startWebSite } from '#tests/app/support/web-site.ts'
import { median, reportValue } from './support/measure.ts'

const keyed = (count: number, prefix: string, make: (id: string) => object) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`${prefix}-${at}`, make(`${prefix}-${at}`)]))

// `catalogue` has the shape and size of the public catalogue from which the application reads prices.
const model = (id: string) => ({
  id,
  name: `The model ${id}`,
  description: 'Follows instructions, calls tools and reads long documents at a fair price. '.repeat(2),
  ...keyed(4, 'ability', () => ({ offered: true })),
  modalities: { input: ['text', 'image'], output: ['text'] },
  limit: { context: 200_000, output: 64_000 },
  cost: { input: 1.25, output: 10, cache_read: 0.125 },
})
const catalogue = Buffer.from(
  JSON.stringify(keyed(150, 'provider', (id) => ({ id, models: keyed(36, 'vendor/some-model', model) }))),
)

using site = await startWebSite((_request, response) => response.end(catalogue))
const folder = mkdtempSync(join(tmpdir(), 'varelith-bench-'))
process.env['VARELITH_USER_DATA_DIR'] = folder
process.env['VARELITH_SERVICE_ORIGINS'] = JSON.stringify({ prices: site.url })

async function longestTurn(preparation: string): Promise<number> {
  getDatabase().run(preparation)
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await sleep(10)
  await refreshModelPrices()
  await sleep(10)
  delay.disable()
  return delay.max / 1e6
}

for (const [name, preparation] of [
  ['an empty table', 'delete from model_price_records'],
  ['stale prices', 'update model_price_records set fetched_at = null'],
] as const) {
  const turns: number[] = []
  for (let round = 0; round < 7; round++) turns.push(await longestTurn(preparation))
  reportValue(`5,400 models into ${name}: longest turn`, median(turns), 'ms', 50)
}
closeDatabase()
rmSync(folder, { recursive: true })
