import { desktopIpcErrorFromSerialized, type DesktopIpcReplyEnvelope } from '#ipc/errors/desktop-ipc-error.ts'
import {
  desktopIpcInvokeDescriptors,
  type DesktopIpcArgs,
  type DesktopIpcChannel,
  type DesktopIpcReply,
} from '#ipc/contract.ts'
import { isRecord } from '#shared/runtime-guards.ts'
import type { Transport } from './transport.ts'

type Route<Channel extends DesktopIpcChannel> = (typeof desktopIpcInvokeDescriptors)[Channel]['route']

type Methods = {
  [Channel in DesktopIpcChannel]: {
    route: Route<Channel>
    method: (...args: DesktopIpcArgs<Channel>) => Promise<DesktopIpcReply<Channel>>
  }
}[DesktopIpcChannel]

type Below<Entry, Name> = Entry extends { route: readonly [Name, ...infer Rest]; method: infer Method }
  ? { route: Rest; method: Method }
  : never

type Tree<Entry extends { route: readonly unknown[]; method: unknown }> = [Entry['route']] extends [
  readonly [],
]
  ? Entry['method']
  : { [Name in Entry['route'][0] & string]: Tree<Below<Entry, Name>> }

/** One method for each request channel, at the place that its route names. */
export type DesktopIpcInvokeApi = Tree<Methods>

export function createDesktopIpcInvokeApi(transport: Transport): DesktopIpcInvokeApi {
  const api = {}
  for (const [channel, { route }] of Object.entries(desktopIpcInvokeDescriptors))
    place(api, route, async (...args: unknown[]) => unwrap(await transport.invoke(channel, ...args)))
  return api as DesktopIpcInvokeApi
}

function place(
  namespace: Record<string, unknown>,
  [name = '', ...rest]: readonly string[],
  method: unknown,
): void {
  if (rest.length === 0) {
    namespace[name] = method
    return
  }
  const inner = (namespace[name] ??= {})
  if (isRecord(inner)) place(inner, rest, method)
}

function unwrap(reply: unknown): unknown {
  if (!isEnvelope(reply)) return reply
  if (reply.ok) return reply.value
  throw desktopIpcErrorFromSerialized(reply.error)
}

function isEnvelope(reply: unknown): reply is DesktopIpcReplyEnvelope {
  return isRecord(reply) && 'ok' in reply
}
