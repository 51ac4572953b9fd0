// Starts the application with `scripted-review.ts` in place of the real review. Messages from the test put it into
// states that a user can't reach.
import { registerHooks } from 'node:module'
import { getShell } from '#main/app/host.ts'
import { setAppLocked } from '#main/app/lock-state.ts'
import { setDatabaseState } from '#main/db/connection.ts'
import { runApplication } from '#main/start/application.ts'
import type { RendererRole } from '#shared/app.ts'

export type Arrangement =
  | { arrange: 'window'; role?: RendererRole }
  | { arrange: 'lock'; locked: boolean }
  | { arrange: 'database'; state: 'open' | 'draining' }
  | { arrange: 'article-patch' }

registerHooks({
  resolve: (specifier, context, next) =>
    next(
      specifier.endsWith('/review-task.ts') && context.parentURL?.includes('/handlers/')
        ? '#tests/app/support/scripted-review.ts'
        : specifier,
      context,
    ),
})

const services = await runApplication()

async function arrange(order: Arrangement): Promise<void> {
  if (order.arrange === 'database') setDatabaseState(order.state)
  if (order.arrange === 'lock') setAppLocked(order.locked)
  if (order.arrange === 'article-patch')
    services?.ipc.sendArticlePatched(undefined, { type: 'article-delete', articleId: 'gone' })
  if (order.arrange === 'window') {
    const size = { width: 1000, height: 700, minWidth: 0, minHeight: 0 }
    const opened = await getShell().openWindow({ query: {}, title: 'Test', ...size })
    if (order.role) services?.roles.register(order.role, opened)
    await opened.loaded()
  }
}

process.on('message', (message: Arrangement) => {
  if ('arrange' in message) void arrange(message).then(() => process.send?.({ type: 'arranged' }))
})
