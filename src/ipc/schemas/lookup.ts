import type { z } from 'zod'
import type { DesktopIpcArgs, DesktopIpcChannel, DesktopIpcChannels } from '#ipc/contract.ts'
import { annotationWindowIpcInvokeSchemas } from './annotation-window.ts'
import { appIpcInvokeSchemas } from './app.ts'
import { appLockIpcInvokeSchemas } from './app-lock.ts'
import { articleIpcInvokeSchemas } from './article.ts'
import { assistantIpcInvokeSchemas } from './assistant.ts'
import { diagnosticsIpcInvokeSchemas } from './diagnostics.ts'
import { dataIpcInvokeSchemas } from './data.ts'
import { parseInput } from './invalid-args.ts'
import { libraryCollectionIpcInvokeSchemas } from './library.ts'
import { providerDomainIpcInvokeSchemas } from './provider.ts'
import { readingMemoryIpcInvokeSchemas } from './reading-memory.ts'
import { readingMemoryModelIpcInvokeSchemas } from './reading-memory-model.ts'
import type { Schemas } from './schemas.ts'
import { sourceImportIpcInvokeSchemas } from './source-import.ts'
import { storeIpcInvokeSchemas } from './store.ts'
import { translationIpcInvokeSchemas } from './translation.ts'
import { wereadIpcInvokeSchemas } from './weread.ts'
import { updateIpcInvokeSchemas } from './updates.ts'

const desktopIpcInvokeSchemaLookup: Partial<Record<DesktopIpcChannel, z.ZodType<unknown[]>>> = {
  ...appIpcInvokeSchemas,
  ...updateIpcInvokeSchemas,
  ...appLockIpcInvokeSchemas,
  ...dataIpcInvokeSchemas,
  ...articleIpcInvokeSchemas,
  ...assistantIpcInvokeSchemas,
  ...annotationWindowIpcInvokeSchemas,
  ...diagnosticsIpcInvokeSchemas,
  ...sourceImportIpcInvokeSchemas,
  ...translationIpcInvokeSchemas,
  ...wereadIpcInvokeSchemas,
  ...libraryCollectionIpcInvokeSchemas,
  ...readingMemoryIpcInvokeSchemas,
  ...readingMemoryModelIpcInvokeSchemas,
  ...providerDomainIpcInvokeSchemas,
  ...storeIpcInvokeSchemas,
} satisfies Schemas<DesktopIpcChannels>

/** The arguments as the handler receives them. Those of a channel that takes none pass unread. */
export function validateDesktopIpcInvokeArgs<Channel extends DesktopIpcChannel>(
  channel: Channel,
  args: unknown[],
): DesktopIpcArgs<Channel> {
  const schema = desktopIpcInvokeSchemaLookup[channel]
  // `satisfies` above ties each schema to its channel's arguments.
  return (schema ? parseInput(channel, schema, args) : args) as DesktopIpcArgs<Channel>
}
