import { annotationWindowChannels } from './annotation-window.ts'
import { appLockChannels } from './app-lock.ts'
import { appChannels } from './app.ts'
import { articleChannels } from './article.ts'
import { assistantChannels } from './assistant.ts'
import type { ArgsOf, InputOf, ReplyOf } from './channel.ts'
import { dataChannels } from './data.ts'
import { diagnosticsChannels } from './diagnostics.ts'
import { libraryChannels } from './library.ts'
import { logChannels } from './log.ts'
import { providerChannels } from './provider.ts'
import { readingMemoryModelChannels } from './reading-memory-model.ts'
import { readingMemoryChannels } from './reading-memory.ts'
import { sourceImportChannels } from './source-import.ts'
import { storeChannels } from './store.ts'
import { translationChannels } from './translation.ts'
import { updateChannels } from './updates.ts'
import { weReadChannels } from './weread.ts'

/** Every request channel. Handlers and the bridge take their types from here. */
export const desktopIpcChannels = {
  ...appChannels,
  ...articleChannels,
  ...sourceImportChannels,
  ...translationChannels,
  ...weReadChannels,
  ...assistantChannels,
  ...annotationWindowChannels,
  ...diagnosticsChannels,
  ...logChannels,
  ...updateChannels,
  ...appLockChannels,
  ...dataChannels,
  ...libraryChannels,
  ...readingMemoryChannels,
  ...readingMemoryModelChannels,
  ...providerChannels,
  ...storeChannels,
}

export type DesktopIpcChannels = typeof desktopIpcChannels
export type DesktopIpcChannel = keyof DesktopIpcChannels
export type DesktopIpcInput<Channel extends DesktopIpcChannel> = InputOf<DesktopIpcChannels[Channel]>
export type DesktopIpcArgs<Channel extends DesktopIpcChannel> = ArgsOf<DesktopIpcChannels[Channel]>
export type DesktopIpcReply<Channel extends DesktopIpcChannel> = ReplyOf<DesktopIpcChannels[Channel]>
