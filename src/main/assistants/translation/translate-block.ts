import type { BilingualTranslationBlock } from '#core/page/translation-blocks.ts'
import { getAiModule } from '#main/assistants/ai-module.ts'
import { isTestProvider } from '#main/assistants/test-provider.ts'
import type { Provider } from '#shared/providers.ts'
import { errorMessageOrFallback } from '#shared/runtime-guards.ts'
import type { TranslationSource } from './sources.ts'

export interface BlockSetting {
  provider: Provider
  source: TranslationSource
  targetLanguage: string
  contextAware: boolean
}

export type BlockOutcome = { status: 'ready'; translatedText: string } | { status: 'failed'; error: string }

const CONTEXT_BLOCKS = 2

/** Never fails: a failure is the block's outcome. */
export async function translateBlock(
  { id, order, text }: BilingualTranslationBlock,
  { provider, source, targetLanguage, contextAware }: BlockSetting,
  signal: AbortSignal,
): Promise<BlockOutcome> {
  if (isTestProvider(provider))
    return { status: 'ready', translatedText: `[Varelith test translation] ${text}` }
  const context = contextAware
    ? source.blocks
        .filter((block) => Math.abs(block.order - order) <= CONTEXT_BLOCKS)
        .map((block) => block.text)
        .join('\n')
    : undefined
  try {
    const { translateBilingualArticleBlocks } = await getAiModule()
    const input = { ...source, blocks: [{ id, context, text }], provider, targetLanguage }
    const [first] = (await translateBilingualArticleBlocks(input, signal)).translations
    return first
      ? { status: 'ready', translatedText: first.translation }
      : { status: 'failed', error: 'TRANSLATION_MISSING' }
  } catch (error) {
    return { status: 'failed', error: errorMessageOrFallback(error, 'TRANSLATION_FAILED') }
  }
}
