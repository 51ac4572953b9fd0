// These wait for the keychain, and for an account's token also for the network: call them without a lease.
import { DesktopIpcError, desktopIpcErrorCodes } from '#ipc/errors/desktop-ipc-error.ts'
import { ChatGptAuthRequiredError, ChatGptReauthRequiredError } from '#main/assistants/chatgpt/errors.ts'
import { chatGptEndpoint } from '#main/store/agents/provider-record.ts'
import { readStoredProviderApiKey } from '#main/store/store-providers.ts'
import { isChatGptOAuthProvider } from '#shared/provider-presets.ts'
import type { Provider, ProviderPatch } from '#shared/providers.ts'

export class ProviderApiKeyRequiredError extends Error {
  override name = 'ProviderApiKeyRequiredError'
  constructor() {
    super('Provider API key is required')
  }
}

const codeOfMissingCredential = [
  [ProviderApiKeyRequiredError, desktopIpcErrorCodes.providerApiKeyRequired],
  [ChatGptAuthRequiredError, desktopIpcErrorCodes.chatGptAuthRequired],
  [ChatGptReauthRequiredError, desktopIpcErrorCodes.chatGptReauthRequired],
] as const

/** A copy of a saved provider that carries its key, for one request. */
export async function hydrateProviderApiKey(provider: Provider): Promise<Provider> {
  const hydrated = await hydrateProviderInputApiKey(provider)
  if (!hydrated.apiKey) throw new ProviderApiKeyRequiredError()
  return hydrated
}

/** The same for a draft, whose key may stay empty. */
export async function hydrateProviderInputApiKey<Draft extends ProviderPatch>(
  draft: Draft,
): Promise<Draft & { apiKey: string }> {
  if (isChatGptOAuthProvider(draft)) {
    const { getValidChatGptAccessToken } = await import('#main/assistants/chatgpt/tokens.ts')
    return { ...draft, ...chatGptEndpoint(), apiKey: await getValidChatGptAccessToken() }
  }
  const keptKeyOf = draft.removeApiKey ? undefined : (draft.id ?? draft.cloneApiKeyFromProviderId)
  return { ...draft, apiKey: draft.apiKey?.trim() || (await readStoredProviderApiKey(keptKeyOf)) }
}

/** A missing key or sign-in as the coded error that windows know; nothing for any other failure. */
export function missingCredentialError(cause: unknown): DesktopIpcError | undefined {
  const [, code] = codeOfMissingCredential.find(([kind]) => cause instanceof kind) ?? []
  return code && new DesktopIpcError(code, code, { cause })
}
