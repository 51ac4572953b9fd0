import { isDesktopIpcErrorLike } from '#ipc/errors/desktop-ipc-error.ts'
import { t, type TextKey } from '#renderer/app/texts/i18n.ts'
import { recordField, stringField } from '#shared/runtime-guards.ts'

export type AssistantFailureKind =
  | 'provider_unconfigured'
  | 'auth_failed'
  | 'insufficient_balance'
  | 'rate_limited'
  | 'network_error'
  | 'aborted'
  | 'unknown'

/** Why an agent gave no answer, in the reader's language, and what may help. */
export interface AssistantFailure {
  kind: AssistantFailureKind
  message: string
  canRetry: boolean
  openSettings: boolean
}

type KnownKind = Exclude<AssistantFailureKind, 'unknown'>

const INTERNAL_RUN_ERROR_CODES = new Set([
  'channel_deleted',
  'empty_answer',
  'faulted',
  'fork_missing',
  'interrupted',
  'model_error',
  'not_started',
  'nothing_to_answer',
  'orphaned',
  'reset',
  'restart_limit',
  'run_failed',
  'turn_limit',
  'unanswered',
])

/** The first that matches holds: a used-up quota often comes with status 403 or 429. */
const signs: [KnownKind, RegExp[]][] = [
  ['aborted', [/\b(abort(ed|error)?|cancell?ed)\b/i]],
  [
    'insufficient_balance',
    [
      /\b402\b|insufficient[_\s-]*(balance|quota|funds|credit)|payment\s*required/i,
      /out\s*of\s*credit|billing[_\s-]*(limit|hard|not)|余额不足|欠费|残高不足/i,
    ],
  ],
  [
    'rate_limited',
    [/\b429\b|rate[_\s-]*limit|too\s*many\s*requests|throttl(ed|ing)|请求过于频繁|限流|レート制限/i],
  ],
  [
    'auth_failed',
    [
      /\b40[13]\b|authentication|unauthorized|forbidden|permission\s*denied|invalid\s*token/i,
      /invalid[_\s-]*api[_\s-]*key|incorrect\s*api\s*key|api[_\s-]*key.*(invalid|not valid|expired|missing|revoked)/i,
    ],
  ],
  [
    'provider_unconfigured',
    [
      /\bno[_\s-]*model\b|model[_\s-]*not[_\s-]*found|api[_\s-]*key[_\s-]*required/i,
      /provider[_\s-]*(not[_\s-]*(configured|found)|route[_\s-]*required)/i,
    ],
  ],
  [
    'network_error',
    [
      /timeout|timed\s*out|fetch\s*failed|failed\s*to\s*fetch|network\s*(error|failed|unreachable)/i,
      /\b(etimedout|econnrefused|econnreset|enotfound|ehostunreach|enetunreach|eai_again|50[234])\b/i,
      /socket\s*hang\s*up|service\s*unavailable|bad\s*gateway/i,
    ],
  ],
]

const textOfKind: Record<KnownKind, TextKey> = {
  provider_unconfigured: 'assistantErrors.providerUnconfigured',
  auth_failed: 'assistantErrors.authFailed',
  insufficient_balance: 'assistantErrors.insufficientBalance',
  rate_limited: 'assistantErrors.rateLimited',
  network_error: 'assistantErrors.networkError',
  aborted: 'assistantErrors.aborted',
}

const textOfMissingRoute: Record<string, TextKey> = {
  readingAssistant: 'settings.models.readingProviderRouteRequired',
  reviewAssistant: 'settings.models.reviewProviderRouteRequired',
  bilingualTranslation: 'settings.models.translationProviderRouteRequired',
}

const failure = (kind: KnownKind, text = textOfKind[kind]): AssistantFailure => ({
  kind,
  message: t(text),
  canRetry: true,
  openSettings: kind === 'provider_unconfigured' || kind === 'auth_failed',
})

function missingAgent(text: TextKey, detail: unknown): AssistantFailure {
  const username = stringField(recordField(detail, 'username'))
  const message = t(text, { name: username && `@${username}` }).replace(/ {2}/, ' ')
  return { kind: 'unknown', message, canRetry: false, openSettings: false }
}

const failureOfCode: Record<string, (detail: unknown) => AssistantFailure> = {
  AGENT_NOT_FOUND: (detail) => missingAgent('assistantErrors.agentNotFound', detail),
  REVIEW_AGENT_NOT_FOUND: (detail) => missingAgent('assistantErrors.reviewAgentNotFound', detail),
  PROVIDER_ROUTE_REQUIRED: (detail) =>
    failure('provider_unconfigured', textOfMissingRoute[stringField(recordField(detail, 'task'))]),
  PROVIDER_API_KEY_REQUIRED: () => failure('provider_unconfigured', 'settings.models.providerApiKeyRequired'),
  CHATGPT_AUTH_REQUIRED: () => failure('provider_unconfigured', 'settings.models.chatGptAuthRequired'),
  CHATGPT_REAUTH_REQUIRED: () => failure('auth_failed', 'settings.models.chatGptReauthRequired'),
}

export function classifyDesktopIpcError(error: unknown): AssistantFailure | undefined {
  return isDesktopIpcErrorLike(error) ? failureOfCode[error.code]?.(error.detail) : undefined
}

export function detectAssistantFailureKind(detail = '', reason = ''): AssistantFailureKind {
  if (reason === 'no_model') return 'provider_unconfigured'
  if (reason === 'aborted') return 'aborted'
  const text = `${detail} ${reason}`
  return signs.find(([, patterns]) => patterns.some((pattern) => pattern.test(text)))?.[0] ?? 'unknown'
}

export function classifyRawFailure(
  detail: string | undefined,
  reason: string | undefined,
  fallbackKey: TextKey,
): AssistantFailure {
  const kind = detectAssistantFailureKind(detail, reason)
  if (kind !== 'unknown') return failure(kind)
  const said = detail?.trim()
  const message = said && !INTERNAL_RUN_ERROR_CODES.has(said) ? said : t(fallbackKey)
  return { kind, message, canRetry: true, openSettings: false }
}

/** For what a request to the main process threw. */
export function classifyAssistantError(error: unknown, fallbackKey: TextKey): AssistantFailure {
  const detail = error instanceof Error || isDesktopIpcErrorLike(error) ? error.message : stringField(error)
  return classifyDesktopIpcError(error) ?? classifyRawFailure(detail, undefined, fallbackKey)
}

export function classifyAssistantRunFailure(
  run: { error?: string; errorDetail?: string },
  fallbackKey: TextKey,
) {
  return classifyRawFailure(run.errorDetail, run.error, fallbackKey)
}

export function assistantRuntimeErrorMessage(error: unknown, fallbackKey: TextKey): string {
  return classifyAssistantError(error, fallbackKey).message
}
