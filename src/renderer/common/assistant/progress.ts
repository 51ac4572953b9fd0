import { t, textOr } from '#renderer/app/texts/i18n.ts'

export function assistantRuntimeStepLabel(stepId: string, label: string): string {
  const textOf = (name: string) => textOr(`assistantProgress.steps.${name}`, '')
  return textOf(stepId) || textOf(label) || label
}

export function assistantRuntimeFallbackMessage(message: string): string {
  return message === 'ASSISTANT_RUNTIME_FALLBACK_FAST_RESPONSE'
    ? t('assistantProgress.fallback.fastResponse')
    : message
}
