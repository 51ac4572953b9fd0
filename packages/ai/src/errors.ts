// None of these keeps a `cause`: the log would print it, and it may quote an address that holds the key.
abstract class AiError extends Error {
  abstract readonly _tag: string

  override get name() {
    return this._tag
  }
}

export class ProviderNetworkError extends AiError {
  readonly _tag = 'ProviderNetworkError'
  constructor(reason: string) {
    super(`Provider request failed: ${reason}`)
  }
}

export class ProviderHttpError extends AiError {
  readonly _tag = 'ProviderHttpError'
}

export class ProviderResponseDecodeError extends AiError {
  readonly _tag = 'ProviderResponseDecodeError'
  constructor(reason: string) {
    super(`Provider response parse failed: ${reason}`)
  }
}

export class ProviderTimeoutError extends AiError {
  readonly _tag = 'ProviderTimeoutError'
  constructor(timeoutMs: number) {
    super(`Provider request timed out after ${timeoutMs}ms`)
  }
}

export class ProviderResponseTooLargeError extends AiError {
  readonly _tag = 'ProviderResponseTooLargeError'
  constructor(limitBytes: number) {
    super(`Provider response exceeded ${limitBytes} bytes`)
  }
}

/** What a service answered instead of a message. */
export interface Refusal {
  status: number
  /** How long it asks to be left alone. */
  retryAfterMs?: number
}

export class GenerationProviderError extends AiError {
  readonly _tag = 'GenerationProviderError'
  readonly refusal?: Refusal
  constructor(message: string, refusal?: Refusal) {
    super(message)
    this.refusal = refusal
  }
}

export class GenerationEmptyResponseError extends AiError {
  readonly _tag = 'GenerationEmptyResponseError'
  readonly finishReason: string
  constructor(finishReason: string) {
    super('Provider returned an empty response')
    this.finishReason = finishReason
  }
}

export class GenerationMaxTokensError extends AiError {
  readonly _tag = 'GenerationMaxTokensError'
  constructor(maxTokens: number) {
    super(`Provider output reached max_tokens=${maxTokens}; structured JSON may be truncated`)
  }
}

/** Anything shorter is the filler that a local server is given, and would match inside words and statuses. */
const SHORTEST_REAL_KEY = 4

/** Services quote the key that they refuse, and `fetch` quotes a malformed address or header whole. */
export function withoutKey(text: string, apiKey: string | undefined): string {
  if (!apiKey || apiKey.length < SHORTEST_REAL_KEY) return text
  const forms = [apiKey, encodeURIComponent(apiKey.toWellFormed()), JSON.stringify(apiKey).slice(1, -1)]
  return forms.reduce((masked, form) => masked.replaceAll(form, '***'), text)
}

/** Says so when a body is the page of a proxy, a hotel's login or a web site, and names its title. */
export function describeWebPage(bodyStart: string): string | undefined {
  if (!/^\s*</.test(bodyStart)) return undefined
  const title = /<title[^>]*>\s*([^<]{1,120}?)\s*</i.exec(bodyStart)?.[1]
  const page = title ? `a web page ("${title}")` : 'a web page'
  return `The address answered with ${page}, not as a model service. Check the address and any proxy.`
}
