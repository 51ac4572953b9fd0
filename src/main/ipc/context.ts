import type { Subsystems } from '#main/app/subsystem.ts'
import type { RendererPublisher } from './publisher.ts'

export type StartupStoreResult = { ok: true } | { ok: false; error: unknown }

/** What every family of handlers is made with. */
export interface DesktopIpcHandlerContext extends RendererPublisher {
  /** How the opening of the library went; a restore mends a failure. */
  startupStoreInitialization: () => Promise<StartupStoreResult>
  /** The same after one more try, where it has failed: there may be room on the disk by now. */
  retryStartupStore: () => Promise<StartupStoreResult>
  subsystems: Subsystems
}
