import type { Agent } from '#shared/agents/agents.ts'
import type { AgentStorePatch, ProviderStorePatch } from '#shared/library.ts'
import type {
  ChatGptAccountState,
  ProviderModel,
  ProviderPatch,
  ProviderTestResult,
  ThinkingCapabilities,
} from '#shared/providers.ts'
import { mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface ProviderChannels {
  'provider:chatgpt-auth-status': () => ChatGptAccountState
  'provider:chatgpt-sign-in': () => ChatGptAccountState
  'provider:chatgpt-cancel-sign-in': () => void
  'provider:chatgpt-disconnect': () => ChatGptAccountState
  'provider:save': (patch: ProviderPatch) => ProviderStorePatch
  'provider:delete': (providerId: string) => ProviderStorePatch
  'provider:read-api-key': (providerId: string) => string
  'provider:test': (draft: ProviderPatch) => ProviderTestResult
  'provider:list-models': (draft: ProviderPatch) => ProviderModel[]
  'provider:thinking-levels': (draft: ProviderPatch) => ThinkingCapabilities
  'agent:save': (patch: Partial<Agent>) => AgentStorePatch
  'agent:delete': (agentId: string) => AgentStorePatch
}

/** For all that may wait for the keychain, the network or the browser. */
const waiting = { roles: mainOnly, validation: 'schema', databaseIndependent: true } as const
const waitingWithoutArgs = { ...waiting, validation: noArgs } as const

export const providerIpcInvokeDescriptors = {
  'provider:chatgpt-auth-status': {
    route: ['provider', 'getChatGptAuthStatus'],
    roles: mainOnly,
    validation: noArgs,
  },
  'provider:chatgpt-sign-in': { route: ['provider', 'signInChatGpt'], ...waitingWithoutArgs },
  'provider:chatgpt-cancel-sign-in': { route: ['provider', 'cancelChatGptSignIn'], ...waitingWithoutArgs },
  'provider:chatgpt-disconnect': { route: ['provider', 'disconnectChatGpt'], ...waitingWithoutArgs },
  'provider:save': { route: ['provider', 'save'], ...waiting },
  'provider:delete': { route: ['provider', 'delete'], ...waiting },
  'provider:read-api-key': { route: ['provider', 'readApiKey'], ...waiting },
  'provider:test': { route: ['provider', 'test'], ...waiting },
  'provider:list-models': { route: ['provider', 'listModels'], ...waiting },
  'provider:thinking-levels': { route: ['provider', 'getThinkingLevels'], ...waiting },
  'agent:save': { route: ['agent', 'save'], roles: mainOnly, validation: 'schema' },
  'agent:delete': { route: ['agent', 'delete'], roles: mainOnly, validation: 'schema' },
} as const satisfies Descriptors<ProviderChannels>
