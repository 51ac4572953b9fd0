import { lazy } from '#main/app/lazy.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { WeReadSubsystem } from '#main/sources/weread/subsystem.ts'
import { openExternalUrl } from '#main/windows/external-links.ts'
import type { WeReadReader } from '#main/windows/weread-reader.ts'

const store = lazy(() => import('#main/store/store-weread.ts'))
const sync = lazy(() => import('#main/sources/weread/sync.ts'))
const queries = lazy(() => import('#main/sources/weread/queries.ts'))
const links = lazy(() => import('#main/sources/weread/links.ts'))

export function registerWeReadIpc(
  { handleDesktopIpc: handle }: DesktopIpcHandlerContext,
  weRead: WeReadSubsystem,
  reader: WeReadReader,
): void {
  const { signal } = weRead

  handle('weread:get-settings', async () => (await store()).readWeReadSettings())
  handle('weread:get-state', async () => (await store()).readWeReadState())
  handle('weread:read-api-key', async () => (await store()).readStoredWeReadApiKey())
  handle('weread:save-settings', async (_sender, input) => {
    const state = await (await store()).saveWeReadSettings(input)
    void weRead.configureAutoSync('settings-saved')
    return state
  })
  handle('weread:test', async (_sender, apiKey) => (await queries()).testWeReadConnection(apiKey, signal))

  handle('weread:sync', async () => (await sync()).syncWeReadLibrary({ reason: 'manual', signal }))
  handle('weread:sync-book', async (_sender, bookId) => (await sync()).syncWeReadBook(bookId, { signal }))
  handle('weread:get-book', async (_sender, bookId) => (await store()).readWeReadBookDetail(bookId))

  handle('weread:open', async (sender, target) => {
    const method = await (await store()).readWeReadOpenMethod()
    const url = (await links()).buildWeReadOpenUrl(target, method)
    return method === 'in-app' ? reader.open(sender, url, target.text) : openExternalUrl(url)
  })
  handle('weread:set-reader-bounds', (_sender, bounds) => reader.setBounds(bounds))
  handle('weread:turn-reader-page', (_sender, direction) => reader.turnPage(direction))
  handle('weread:close-reader', () => reader.close())
  handle('weread:get-web-login', (sender) => reader.hasLogin(sender))
  handle('weread:clear-web-login', (sender) => reader.clearLogin(sender))

  handle('weread:get-reading-stats', async () => (await store()).readWeReadReadingStatsState())
  handle('weread:query-reading-stats', async (_sender, query) =>
    (await queries()).queryWeReadReadingStats(query, signal),
  )
}
