import { getStartupPersistenceModules } from './startup-store.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { assertAppLockSettingsUnlocked } from '#main/ipc/app-lock-guard.ts'
import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import { createDesktopIpc } from '#main/ipc/desktop-ipc.ts'
import { registerAnnotationWindowIpc } from './annotation-windows.ts'
import { registerAppIpc } from './app.ts'
import { registerAppLockIpc } from './app-lock.ts'
import { registerArticleIpc } from './articles.ts'
import { registerAssistantIpc } from './assistant.ts'
import { registerDiagnosticsIpc } from './diagnostics.ts'
import { registerStoreDataIpc } from './data.ts'
import { registerLibraryCollectionIpc } from './library.ts'
import { registerLogIpc } from './log.ts'
import { registerProviderIpc } from './providers.ts'
import { registerReadingMemoryIpc } from './reading-memory.ts'
import { registerSourceImportIpc } from './source-import.ts'
import { registerStoreIpc } from './store.ts'
import { registerTranslationIpc } from './translation.ts'
import { registerWeReadIpc } from './weread.ts'
import type { WeReadSubsystem } from '#main/sources/weread/subsystem.ts'
import type { WeReadReader } from '#main/windows/weread-reader.ts'
import { registerUpdateIpc } from './updates.ts'
import type { Updates } from '#main/upkeep/updates/subsystem.ts'
import type { AssistantSessions } from '#main/assistants/sessions/lifecycle.ts'
import type { TranslationSubsystem } from '#main/assistants/translation/subsystem.ts'
import type { DesktopIpcPorts } from '#main/ipc/ports.ts'
import type { RendererPublisher } from '#main/ipc/publisher.ts'
import type { ReadingMemory } from '#main/reading-memory/subsystem.ts'
import type { DataManagement } from '#main/upkeep/backup/data-management.ts'
import type { AnnotationWindows } from '#main/windows/annotation/annotation-windows.ts'

type RegisterOptions = Pick<DesktopIpcPorts, 'shell' | 'roles'> &
  Pick<DesktopIpcHandlerContext, 'startupStoreInitialization' | 'subsystems' | 'getMainWindow'> & {
    updates: Updates
    publisher: RendererPublisher
    annotationWindows: AnnotationWindows
    assistants: AssistantSessions
    translation: TranslationSubsystem
    weRead: WeReadSubsystem
    weReadReader: WeReadReader
    dataManagement: DataManagement
    readingMemory: ReadingMemory
  }

/** Registers every handler; fails when a declared channel is left without one. */
export function registerIpc({
  shell,
  roles,
  updates,
  publisher,
  annotationWindows,
  assistants,
  translation,
  weRead,
  weReadReader,
  dataManagement,
  readingMemory,
  subsystems,
  startupStoreInitialization,
  getMainWindow,
}: RegisterOptions): DesktopIpcHandlerContext {
  const assertUnlocked: DesktopIpcPorts['assertUnlocked'] = async (channel) => {
    // The lock on start-up is applied by the initialization.
    const startup = await startupStoreInitialization()
    if (!startup.ok && channel?.servesLoadError) return
    const { storeSettings } = await getStartupPersistenceModules()
    assertAppLockSettingsUnlocked(storeSettings.readAppLockSettings())
  }

  const context: DesktopIpcHandlerContext = {
    ...createDesktopIpc({ shell, roles, withDatabaseLease, assertUnlocked }),
    ...publisher,
    assertUnlocked,
    subsystems,
    startupStoreInitialization,
    getMainWindow,
  }

  registerReadingMemoryIpc(context, readingMemory)
  registerAppIpc(context)
  registerStoreIpc(context)
  registerProviderIpc(context)
  registerLogIpc(context)
  registerUpdateIpc(context, updates)
  registerAppLockIpc(context)
  registerStoreDataIpc(context, dataManagement)
  registerDiagnosticsIpc(context)
  registerLibraryCollectionIpc(context)
  registerAssistantIpc(context, assistants)
  registerArticleIpc(context, assistants)
  registerSourceImportIpc(context)
  registerTranslationIpc(context, translation)
  registerAnnotationWindowIpc(context, annotationWindows)
  registerWeReadIpc(context, weRead, weReadReader)

  context.assertDesktopIpcRegistrationComplete()
  return context
}
