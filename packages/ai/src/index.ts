// The main process must load this module through `getAiModule`, which also configures it.
export {
  clearChatGptModelThinkingLevels,
  replaceChatGptModelThinkingLevels,
} from './chatgpt-thinking-levels.ts'
export { testProvider } from './completion.ts'
export { modelFailureOf } from './errors.ts'
export { setAiHost, setAiLogger } from './host.ts'
export { buildChannelAgentInstructions } from './instructions.ts'
export { runReadingJudgment } from './judgment.ts'
export { listProviderModels } from './model-list.ts'
export { piModelRef, piProviderFor, piThinkingLevel, providerThinkingCapabilities } from './routes.ts'
export { translateBilingualArticleBlocks } from './translation.ts'
