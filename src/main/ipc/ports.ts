import type { DesktopIpcInvokeDescriptor } from '#ipc/descriptor.ts'
import type { Shell } from '#shell/types.ts'
import type { RendererRoleRegistry } from './renderer-roles.ts'

/** What the dispatch stands on. All of it is given before the first channel exists, so no check can be missing. */
export interface DesktopIpcPorts {
  shell: Pick<Shell, 'handle' | 'listen'>
  roles: RendererRoleRegistry
  withDatabaseLease: <Result>(work: () => Promise<Result>) => Promise<Result>
  /** Fails with `APP_LOCK_REQUIRED` while the application is locked. */
  assertUnlocked: (channel?: Pick<DesktopIpcInvokeDescriptor, 'servesLoadError'>) => Promise<void>
}
