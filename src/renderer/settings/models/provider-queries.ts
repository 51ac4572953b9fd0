import { queryOptions } from '@tanstack/react-query'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import type { ProviderDraft } from './provider-draft.ts'

/** Any request to a provider may teach thinking levels, or find that the sign-in has expired. */
export const providerQueries = { queryKey: ['provider'] }

export const chatGptAccountQuery = queryOptions({
  queryKey: ['provider', 'chatgpt-auth-status'],
  queryFn: () => getDesktopApi().provider.getChatGptAuthStatus(),
})

export function thinkingLevelsQuery({ presetId, type, baseUrl, modelName = '' }: ProviderDraft) {
  const model = { presetId, type, baseUrl, modelName: modelName.trim() }
  return queryOptions({
    queryKey: ['provider', 'thinking-levels', model],
    queryFn: () => getDesktopApi().provider.getThinkingLevels(model),
    enabled: model.modelName !== '',
    // The form would jump with every letter of an address.
    placeholderData: (previous) => (model.modelName ? previous : undefined),
  })
}
