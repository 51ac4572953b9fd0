import { lazy } from '#main/app/lazy.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import { openExternalUrl } from '#main/windows/external-links.ts'

const providers = lazy(() => import('#main/store/store-providers.ts'))
const agents = lazy(() => import('#main/store/store-agents.ts'))
const drafts = lazy(() => import('#main/assistants/providers/provider-drafts.ts'))
const chatGpt = lazy(() => import('#main/assistants/chatgpt/index.ts'))

export function registerProviderIpc({ handleDesktopIpc: handle }: DesktopIpcHandlerContext): void {
  handle('provider:chatgpt-auth-status', async () => (await chatGpt()).readChatGptAccountState())
  handle('provider:chatgpt-sign-in', async () =>
    (await chatGpt()).signInChatGptAccount({ openBrowser: openExternalUrl }),
  )
  // Through the same loader, so that it cannot overtake the sign-in that it is meant for.
  handle('provider:chatgpt-cancel-sign-in', async () => (await chatGpt()).cancelChatGptSignIn())
  handle('provider:chatgpt-disconnect', async () => (await chatGpt()).disconnectChatGptAccount())

  handle('provider:save', async (_sender, patch) => (await providers()).saveProvider(patch))
  handle('provider:delete', async (_sender, id) => (await providers()).deleteProvider(id))
  handle('provider:read-api-key', async (_sender, id) => (await providers()).readStoredProviderApiKey(id))
  handle('provider:test', async (_sender, draft) => (await drafts()).testDraft(draft))
  handle('provider:list-models', async (_sender, draft) => (await drafts()).listDraftModels(draft))
  handle('provider:thinking-levels', async (_sender, draft) =>
    (await drafts()).readDraftThinkingLevels(draft),
  )

  handle('agent:save', async (_sender, patch) => (await agents()).saveAgent(patch))
  handle('agent:delete', async (_sender, id) => (await agents()).deleteAgent(id))
}
