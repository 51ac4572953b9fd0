import { providerChannels } from '#ipc/provider.ts'
import { lazy } from '#main/app/lazy.ts'
import type { Handlers } from '#main/ipc/requests.ts'
import { openExternalUrl } from '#main/windows/external-links.ts'

const providers = lazy(() => import('#main/store/store-providers.ts'))
const agents = lazy(() => import('#main/store/store-agents.ts'))
const drafts = lazy(() => import('#main/assistants/providers/provider-drafts.ts'))
const chatGpt = lazy(() => import('#main/assistants/chatgpt/index.ts'))

export function providerHandlers(): Handlers<typeof providerChannels> {
  return {
    'provider:chatgpt-auth-status': async () => (await chatGpt()).readChatGptAccountState(),
    'provider:chatgpt-sign-in': async () => {
      const { chatGptIpcError, signInChatGptAccount } = await chatGpt()
      return signInChatGptAccount({ openBrowser: openExternalUrl }).catch((error: unknown) => {
        throw chatGptIpcError(error)
      })
    },
    // Awaits the same import as the sign-in. Otherwise, a cancellation could run before the sign-in that it cancels.
    'provider:chatgpt-cancel-sign-in': async () => (await chatGpt()).cancelChatGptSignIn(),
    'provider:chatgpt-disconnect': async () => (await chatGpt()).disconnectChatGptAccount(),
    'provider:save': async (_request, patch) => (await providers()).saveProvider(patch),
    'provider:delete': async (_request, id) => (await providers()).deleteProvider(id),
    'provider:read-api-key': async (_request, id) => (await providers()).readStoredProviderApiKey(id),
    'provider:test': async (_request, draft) => (await drafts()).testDraft(draft),
    'provider:list-models': async (_request, draft) => (await drafts()).listDraftModels(draft),
    'provider:thinking-levels': async (_request, draft) => (await drafts()).readDraftThinkingLevels(draft),
    'agent:save': async ({ db }, patch) => (await agents()).saveAgent(db, patch),
    'agent:delete': async ({ db }, id) => (await agents()).deleteAgent(db, id),
  }
}
