import { t, type TextKey } from '#renderer/app/texts/i18n.ts'
import { classifyDesktopIpcError, modelFailureMessage } from '#renderer/common/assistant/failures.ts'
import { readModelFailure } from '#shared/model-failure.ts'

/** Why a provider could not be reached. `message` is a code or a written failure where the cause is known. */
export function explainProviderFailure(message: string, fallback: TextKey): string {
  const failure = readModelFailure(message)
  if (failure) return modelFailureMessage(failure)
  if (message === 'PROVIDER_TEST_FAILED') return t('settings.models.credentialsUnavailable')
  return classifyDesktopIpcError({ code: message, message })?.message || message || t(fallback)
}
