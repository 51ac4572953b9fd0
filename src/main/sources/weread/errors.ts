import { weReadFailureMessage, type WeReadFailure } from '#shared/sources/weread-failures.ts'

export class WeReadApiError extends Error {
  override readonly name: string = 'WeReadApiError'
  readonly failure: WeReadFailure

  constructor(failure: WeReadFailure, detail?: string) {
    super(weReadFailureMessage(failure, detail))
    this.failure = failure
  }
}

export class WeReadTimeoutError extends WeReadApiError {
  override readonly name = 'WeReadTimeoutError'

  constructor() {
    super('timeout')
  }
}

export class WeReadGatewayDecodeError extends WeReadApiError {
  override readonly name = 'WeReadGatewayDecodeError'

  constructor() {
    super('unexpected')
  }
}

export class WeReadUpgradeError extends WeReadApiError {
  override readonly name = 'WeReadUpgradeError'

  constructor() {
    super('outdated')
  }
}

/** The service is out of reach or out of order, whatever it is asked for. */
export const isWeReadOutage = (error: unknown): boolean =>
  error instanceof WeReadApiError && ['unreachable', 'timeout', 'unavailable'].includes(error.failure)

/** The service lets the account ask for nothing, now or ever. */
export const isWeReadBlock = (error: unknown): boolean =>
  error instanceof WeReadApiError && ['key', 'rateLimit'].includes(error.failure)
