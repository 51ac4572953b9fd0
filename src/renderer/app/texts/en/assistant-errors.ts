import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const assistantErrors = {
  agentNotFound: 'Assistant {{name}} was not found.',
  reviewAgentNotFound: 'Review assistant {{name}} was not found.',
  providerUnconfigured: 'No model provider or model is configured yet.',
  authFailed: 'API key is invalid or authentication failed. Check your provider settings.',
  insufficientBalance: 'Insufficient account balance or quota. Check billing and try again.',
  rateLimited: 'Rate limit reached (429). Wait a moment and try again.',
  networkError: 'Network error or request timed out. Check your connection and try again.',
  aborted: 'Generation stopped.',
  openModelSettings: 'Model settings',
} satisfies Texts['assistantErrors']
