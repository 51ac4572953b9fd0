export const providerTypes = ['openai-chat', 'openai-responses', 'anthropic', 'gemini'] as const
export const providerPresetIds = [
  'dashscope',
  'deepseek',
  'moonshot',
  'zhipu',
  'doubao',
  'mimo',
  'openai',
  'chatgpt',
  'anthropic',
  'gemini',
  'openrouter',
  'vercel',
] as const
export const reasoningEfforts = [
  'default',
  'none',
  'minimal',
  'low',
  'medium',
  'high',
  'xhigh',
  'max',
  'auto',
] as const
export const modelInputModes = ['list', 'custom'] as const

export type ProviderType = (typeof providerTypes)[number]
export type ProviderPresetId = (typeof providerPresetIds)[number]
export type ReasoningEffort = (typeof reasoningEfforts)[number]
export type ModelInputMode = (typeof modelInputModes)[number]

/** A configured AI service. Its key lives in the keychain: `apiKey` is empty in every stored record. */
export interface Provider {
  id: string
  name: string
  type: ProviderType
  presetId?: ProviderPresetId
  logo?: string
  baseUrl: string
  apiKey: string
  hasApiKey: boolean
  modelName: string
  modelNames?: string[]
  modelInputMode: ModelInputMode
  reasoningEffort: ReasoningEffort
  createdAt: string
  updatedAt: string
}
