// Notices show these messages as they are.

export type WeReadApiFailure = 'key' | 'rate-limit' | 'unreachable' | 'unavailable' | 'refused'

const messages: Record<WeReadApiFailure, string> = {
  key: 'WeRead did not accept the API key. Check it in the settings.',
  'rate-limit': 'WeRead is limiting requests. Try again in a few minutes.',
  unreachable: 'WeRead could not be reached. Check your connection.',
  unavailable: 'WeRead is not available at the moment.',
  refused: 'WeRead refused the request.',
}

export class WeReadApiError extends Error {
  override readonly name = 'WeReadApiError'
  readonly failure: WeReadApiFailure

  constructor(failure: WeReadApiFailure, detail?: string) {
    super(detail ? `${messages[failure]} (${detail})` : messages[failure])
    this.failure = failure
  }
}

export class WeReadTimeoutError extends Error {
  override readonly name = 'WeReadTimeoutError'
  override readonly message = 'The request to WeRead timed out.'
}

export class WeReadGatewayDecodeError extends Error {
  override readonly name = 'WeReadGatewayDecodeError'
  override readonly message = 'WeRead answered in an unexpected format.'
}

export class WeReadUpgradeError extends Error {
  override readonly name = 'WeReadUpgradeError'
  override readonly message = 'WeRead needs a newer version of Varelith. Update it and try again.'
}
