import { t, type TextKey } from '#renderer/app/texts/i18n.ts'
import { errorMessageOrFallback } from '#shared/runtime-guards.ts'
import { readWeReadFailure } from '#shared/sources/weread-failures.ts'

const codeTexts = new Map<string, TextKey>([
  ['WEREAD_API_KEY_REQUIRED', 'settings.weread.apiKeyRequired'],
  ['WEREAD_CREDENTIAL_CHANGED', 'wereadBook.keyChanged'],
  ['DATA_MANAGEMENT_DATABASE_REPLACING', 'wereadBook.libraryRestored'],
])

/** Why something to do with WeRead failed, in the interface's language. */
export function weReadFailureText(error: unknown, unknownReason: TextKey = 'wereadBook.failures.unknown') {
  const message = errorMessageOrFallback(error, '')
  const key = codeTexts.get(message)
  if (key) return t(key)
  const known = readWeReadFailure(message)
  if (!known) return t(unknownReason)
  const reason = t(`wereadBook.failures.${known.failure}`)
  return known.detail ? t('wereadBook.failureWithDetail', { reason, detail: known.detail }) : reason
}

export function weReadOpenErrorMessage(error: unknown) {
  return /No application found|weread:/.test(errorMessageOrFallback(error, ''))
    ? t('wereadBook.nativeAppMissing')
    : weReadFailureText(error, 'wereadBook.openFailed')
}
