import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import type { Updates } from '#main/upkeep/updates/subsystem.ts'

export function registerUpdateIpc(
  { handleDesktopIpc }: DesktopIpcHandlerContext,
  { updater }: Updates,
): void {
  handleDesktopIpc('updates:check', async () => (await updater()).check('manual'))
  handleDesktopIpc('updates:download', async () => (await updater()).download())
  handleDesktopIpc('updates:get-status', async () => (await updater()).getState())
  handleDesktopIpc('updates:install', async () => (await updater()).install())
  handleDesktopIpc('updates:simulate-available', async (_sender, trigger) =>
    (await updater()).simulateAvailable(trigger),
  )
  handleDesktopIpc('release-notes:get', async (_sender, request) =>
    (await import('#main/upkeep/updates/release-notes.ts')).getReleaseNote(request),
  )
}
