import type { LookupAddress } from 'node:dns'
import { lookup, Resolver } from 'node:dns/promises'
import { oneAtATime } from '#shared/queues.ts'
import { errorCode } from '#shared/runtime-guards.ts'

const resolver = new Resolver({ timeout: 1500, tries: 1 })
const inTurn = oneAtATime()

/**
 * The system looks up two names at a time and may take ten seconds over one whose server keeps silent. So a name server
 * is asked first. The system is asked about names that it answers for in full, and one after another about those on
 * which it is silent.
 */
export async function lookUpPatiently(hostname: string): Promise<LookupAddress[]> {
  const answers = await Promise.all([
    answerOf(resolver.resolve4(hostname), 4),
    answerOf(resolver.resolve6(hostname), 6),
  ])
  const ask = () => lookup(hostname, { all: true })
  if (!answers.includes(null)) return ask()
  const known = answers.flatMap((addresses) => addresses ?? [])
  return known.length > 0 ? known : inTurn(ask)
}

/** Null when none came; a name that has no such address is an answer, too. */
async function answerOf(asked: Promise<string[]>, family: number): Promise<LookupAddress[] | null> {
  try {
    return (await asked).map((address) => ({ address, family }))
  } catch (error) {
    return ['ETIMEOUT', 'ESERVFAIL'].includes(errorCode(error)) ? null : []
  }
}
