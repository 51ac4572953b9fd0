import { t, textOr } from '#renderer/app/texts/i18n.ts'
import type {
  AssistantRuntimeProgress,
  AssistantRuntimeProgressStep,
} from '#shared/agents/assistant-runtime-types.ts'

type ProgressEvent = { type: 'fallback'; message: string } | { step: AssistantRuntimeProgressStep }

/** A step that changes its status moves to the end. */
export function applyAssistantRuntimeProgress(
  current: AssistantRuntimeProgress | undefined,
  event: ProgressEvent,
): AssistantRuntimeProgress {
  const steps = current?.steps ?? []
  if (!('step' in event)) return { steps, fallbackMessage: event.message }
  return { ...current, steps: [...steps.filter(({ id }) => id !== event.step.id), event.step] }
}

export function assistantRuntimeStepLabel(stepId: string, label: string): string {
  const textOf = (name: string) => textOr(`assistantProgress.steps.${name}`, '')
  return textOf(stepId) || textOf(label) || label
}

export function assistantRuntimeFallbackMessage(message: string): string {
  return message === 'ASSISTANT_RUNTIME_FALLBACK_FAST_RESPONSE'
    ? t('assistantProgress.fallback.fastResponse')
    : message
}
