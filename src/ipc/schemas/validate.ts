import type { z } from 'zod'
import type { Channel } from '#ipc/channel.ts'
import { desktopIpcChannels, type DesktopIpcArgs, type DesktopIpcChannel } from '#ipc/contract.ts'
import { parseInput } from './invalid-args.ts'

const schemas = new Map<DesktopIpcChannel, z.ZodType<unknown[]>>()

/** Returns the validated arguments for the handler. If the channel declares no arguments, nothing is checked. */
export async function validateDesktopIpcInvokeArgs<Name extends DesktopIpcChannel>(
  name: Name,
  args: unknown[],
): Promise<DesktopIpcArgs<Name>> {
  const { args: declared }: Channel = desktopIpcChannels[name]
  if (!declared) return args as DesktopIpcArgs<Name>
  const shapes = await import('./index.ts')
  const schema = schemas.getOrInsertComputed(name, () => shapes.z.tuple([...declared(shapes)]))
  return parseInput(name, schema, args) as DesktopIpcArgs<Name>
}
