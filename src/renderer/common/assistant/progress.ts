import { t, textOr, type TextKey } from '#renderer/app/texts/i18n.ts'
import { ANSWER_CUT_NOTICE } from '#shared/agents/assistant-runtime-types.ts'

export function assistantRuntimeStepLabel(stepId: string, label: string): string {
  const textOf = (name: string) => textOr(`assistantProgress.steps.${name}`, '')
  return textOf(stepId) || textOf(label) || label
}

const textOfNotice: Record<string, TextKey> = {
  ASSISTANT_RUNTIME_FALLBACK_FAST_RESPONSE: 'assistantProgress.fallback.fastResponse',
  [ANSWER_CUT_NOTICE]: 'assistantProgress.fallback.answerCut',
}

export function assistantRuntimeFallbackMessage(message: string): string {
  const text = textOfNotice[message]
  return text ? t(text) : message
}
