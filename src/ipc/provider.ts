import type { AgentStorePatch, ProviderStorePatch } from '#shared/library.ts'
import type {
  ChatGptAccountState,
  ProviderModel,
  ProviderTestResult,
  ThinkingCapabilities,
} from '#shared/providers.ts'
import { mainOnly, reply, type Channels } from './channel.ts'

// These requests may wait for the keychain, the network or the browser. They hold no database lease in the meantime.
const request = { roles: mainOnly, databaseIndependent: true } as const

export const providerChannels = {
  'provider:chatgpt-auth-status': {
    method: 'provider.getChatGptAuthStatus',
    roles: mainOnly,
    reply: reply<ChatGptAccountState>(),
  },
  'provider:chatgpt-sign-in': {
    method: 'provider.signInChatGpt',
    ...request,
    reply: reply<ChatGptAccountState>(),
  },
  'provider:chatgpt-cancel-sign-in': {
    method: 'provider.cancelChatGptSignIn',
    ...request,
    reply: reply<void>(),
  },
  'provider:chatgpt-disconnect': {
    method: 'provider.disconnectChatGpt',
    ...request,
    reply: reply<ChatGptAccountState>(),
  },
  'provider:save': {
    method: 'provider.save',
    ...request,
    args: ({ providerPatchSchema }) => [providerPatchSchema],
    reply: reply<ProviderStorePatch>(),
  },
  'provider:delete': {
    method: 'provider.delete',
    ...request,
    args: ({ idSchema }) => [idSchema],
    reply: reply<ProviderStorePatch>(),
  },
  'provider:read-api-key': {
    method: 'provider.readApiKey',
    ...request,
    args: ({ idSchema }) => [idSchema],
    reply: reply<string>(),
  },
  'provider:test': {
    method: 'provider.test',
    ...request,
    args: ({ providerPatchSchema }) => [providerPatchSchema],
    reply: reply<ProviderTestResult>(),
  },
  'provider:list-models': {
    method: 'provider.listModels',
    ...request,
    args: ({ providerPatchSchema }) => [providerPatchSchema],
    reply: reply<ProviderModel[]>(),
  },
  'provider:thinking-levels': {
    method: 'provider.getThinkingLevels',
    ...request,
    args: ({ providerPatchSchema }) => [providerPatchSchema],
    reply: reply<ThinkingCapabilities>(),
  },
  'agent:save': {
    method: 'agent.save',
    roles: mainOnly,
    args: ({ agentShapeSchema }) => [agentShapeSchema.partial()],
    reply: reply<AgentStorePatch>(),
  },
  'agent:delete': {
    method: 'agent.delete',
    roles: mainOnly,
    args: ({ idSchema }) => [idSchema],
    reply: reply<AgentStorePatch>(),
  },
} as const satisfies Channels
