import { annotationWindowIpcInvokeDescriptors, type AnnotationWindowChannels } from './annotation-window.ts'
import { appIpcInvokeDescriptors, type AppChannels } from './app.ts'
import { appLockIpcInvokeDescriptors, type AppLockChannels } from './app-lock.ts'
import { articleIpcInvokeDescriptors, type ArticleChannels } from './article.ts'
import { assistantIpcInvokeDescriptors, type AssistantChannels } from './assistant.ts'
import { diagnosticsIpcInvokeDescriptors, type DiagnosticsChannels } from './diagnostics.ts'
import { dataIpcInvokeDescriptors, type DataChannels } from './data.ts'
import { libraryCollectionIpcInvokeDescriptors, type LibraryChannels } from './library.ts'
import { logIpcInvokeDescriptors, type LogChannels } from './log.ts'
import { providerIpcInvokeDescriptors, type ProviderChannels } from './provider.ts'
import { readingMemoryIpcInvokeDescriptors, type ReadingMemoryChannels } from './reading-memory.ts'
import {
  readingMemoryModelIpcInvokeDescriptors,
  type ReadingMemoryModelChannels,
} from './reading-memory-model.ts'
import { sourceImportIpcInvokeDescriptors, type SourceImportChannels } from './source-import.ts'
import { storeIpcInvokeDescriptors, type StoreChannels } from './store.ts'
import { translationIpcInvokeDescriptors, type TranslationChannels } from './translation.ts'
import { weReadIpcInvokeDescriptors, type WeReadChannels } from './weread.ts'
import { updateIpcInvokeDescriptors, type UpdateChannels } from './updates.ts'

/** Every request channel with its arguments and reply. Handlers, schemas and the bridge take their types from here. */
export type DesktopIpcChannels = AppChannels &
  ArticleChannels &
  SourceImportChannels &
  TranslationChannels &
  WeReadChannels &
  AssistantChannels &
  AnnotationWindowChannels &
  DiagnosticsChannels &
  LogChannels &
  UpdateChannels &
  AppLockChannels &
  DataChannels &
  LibraryChannels &
  ReadingMemoryChannels &
  ReadingMemoryModelChannels &
  ProviderChannels &
  StoreChannels

export const desktopIpcInvokeDescriptors = {
  ...appIpcInvokeDescriptors,
  ...articleIpcInvokeDescriptors,
  ...sourceImportIpcInvokeDescriptors,
  ...translationIpcInvokeDescriptors,
  ...weReadIpcInvokeDescriptors,
  ...assistantIpcInvokeDescriptors,
  ...annotationWindowIpcInvokeDescriptors,
  ...diagnosticsIpcInvokeDescriptors,
  ...logIpcInvokeDescriptors,
  ...updateIpcInvokeDescriptors,
  ...appLockIpcInvokeDescriptors,
  ...dataIpcInvokeDescriptors,
  ...libraryCollectionIpcInvokeDescriptors,
  ...readingMemoryIpcInvokeDescriptors,
  ...readingMemoryModelIpcInvokeDescriptors,
  ...providerIpcInvokeDescriptors,
  ...storeIpcInvokeDescriptors,
}

export type DesktopIpcChannel = keyof DesktopIpcChannels
export type DesktopIpcArgs<Channel extends DesktopIpcChannel> = Parameters<DesktopIpcChannels[Channel]>
export type DesktopIpcReply<Channel extends DesktopIpcChannel> = ReturnType<DesktopIpcChannels[Channel]>
