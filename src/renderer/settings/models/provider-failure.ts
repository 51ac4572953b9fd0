import { t, type TextKey } from '#renderer/app/texts/i18n.ts'
import { classifyDesktopIpcError, classifyRawFailure } from '#renderer/common/assistant/failures.ts'

/** Failures before any request has left, whose own words would point elsewhere or nowhere. */
const unsent: [RegExp, TextKey][] = [
  [/(^|: )(Invalid URL|unknown scheme)$/, 'settings.models.baseUrlInvalid'],
  [/convert argument to a ByteString/, 'settings.models.apiKeyMalformed'],
  [/^PROVIDER_TEST_FAILED$/, 'settings.models.credentialsUnavailable'],
]

/** Why a provider could not be reached: in the reader's language where the cause is known, then the service's own words. */
export function explainProviderFailure(message: string): string {
  const known = classifyDesktopIpcError({ code: message, message })
  if (known) return known.message
  const cause = unsent.find(([sign]) => sign.test(message))
  if (cause) return t(cause[1])
  const { kind, message: explained } = classifyRawFailure(message, undefined, 'settings.models.testFailed')
  // "Not configured" would be no help to someone who is configuring it.
  return kind === 'unknown' || kind === 'provider_unconfigured'
    ? message || t('settings.models.testFailed')
    : `${explained}\n${message}`
}
