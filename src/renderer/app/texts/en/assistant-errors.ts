import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const assistantErrors = {
  agentNotFound: 'Assistant {{name}} was not found.',
  reviewAgentNotFound: 'Review assistant {{name}} was not found.',
  providerUnconfigured: 'No model provider or model is configured yet.',
  authFailed: 'API key is invalid or authentication failed. Check your provider settings.',
  insufficientBalance: 'Insufficient account balance or quota. Check billing and try again.',
  rateLimited: 'Rate limit reached (429). Wait a moment and try again.',
  networkError: 'Network error or request timed out. Check your connection and try again.',
  answerCut:
    'The answer reached the model’s output limit before it was complete. Choose a model with a higher limit, or ask for less.',
  connectionLost: 'The connection broke off during the answer. Try again.',
  contentFiltered: 'The model service’s content filter stopped this request or its answer.',
  emptyAnswer: 'The model returned nothing. Try again.',
  noModelService: 'This address does not answer like a model service. Check the Base URL and any proxy.',
  notFound: 'The service has no such address or model. Check the Base URL and the model name.',
  onlyThoughts:
    'The model sent only its thoughts, and no answer. Try again, or change the thinking level in the model settings.',
  overloaded: 'The model service is overloaded or down. Try again in a moment.',
  refused: 'The model service refused this request.',
  silentHost: 'Nothing answers at {{host}}. Is the Base URL typed correctly?',
  thinkingCut:
    'The model used up its output limit thinking, before it began to answer. Lower the thinking level in the model settings, or choose another model.',
  usageLimit: 'The model service’s usage limit is reached. Try again when it has been reset.',
  aborted: 'Generation stopped.',
  mentionUnknown: '“{{text}}” calls no assistant.',
  mentionIncomplete: '“{{text}}” calls no assistant. Write the whole name, such as @{{name}}.',
  mentionResting: '@{{name}} is resting and won’t answer.',
  mentionNotHere: '@{{name}} isn’t asked here.',
  openModelSettings: 'Model settings',
} satisfies Texts['assistantErrors']
