import { lookup, Resolver } from 'node:dns/promises'
import { oneAtATime } from '#shared/queues.ts'

const resolver = new Resolver({ timeout: 1500, tries: 1 })
const inTurn = oneAtATime()

/**
 * The system looks up two names at a time and may take ten seconds over a dead one. So a name server is asked first,
 * and the names on which it is silent wait for one another, while all others pass them.
 */
export async function lookUpPatiently(hostname: string) {
  const hasAnswer = await resolver.resolve4(hostname).then(
    () => true,
    ({ code }: NodeJS.ErrnoException) => code !== 'ETIMEOUT' && code !== 'ESERVFAIL',
  )
  const ask = () => lookup(hostname, { all: true })
  return hasAnswer ? ask() : inTurn(ask)
}
