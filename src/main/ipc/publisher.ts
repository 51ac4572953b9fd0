import { eventPolicies, type DesktopIpcRendererEvents } from '#ipc/events.ts'
import { isAppLocked, storeForWindows } from '#main/app/lock-state.ts'
import type { AppUpdateState } from '#shared/app.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { WeReadSyncProgress } from '#shared/sources/weread.ts'
import type { ShellWindow } from '#shell/types.ts'
import type { RendererRoleRegistry } from './renderer-roles.ts'

export type RendererPublisher = ReturnType<typeof createRendererPublisher>

/** Tells the open windows of changes. `source` is the window that caused one, if any did. */
export function createRendererPublisher(roles: RendererRoleRegistry) {
  function dispatch<Channel extends keyof DesktopIpcRendererEvents>(
    source: ShellWindow | undefined,
    channel: Channel,
    payload: DesktopIpcRendererEvents[Channel],
  ) {
    const policy = eventPolicies[channel]
    for (const { role, window } of roles.liveEntries())
      if (policy.roles.includes(role) && (policy.includesSource || window.id !== source?.id))
        window.send(channel, payload)
  }

  // Dropped, not queued: an unlock brings a fresh snapshot.
  const unlessLocked =
    <Channel extends keyof DesktopIpcRendererEvents>(channel: Channel) =>
    (source: ShellWindow | undefined, payload: DesktopIpcRendererEvents[Channel]) => {
      if (!isAppLocked()) dispatch(source, channel, payload)
    }

  return {
    sendArticlePatched: unlessLocked('article:patched'),
    sendAssistantRun: unlessLocked('assistant:run'),
    sendRevealPassage: unlessLocked('assistant:reveal-passage'),
    /** To the window that asked for the translation, and to no other. */
    sendTranslationUpdated: (
      asker: ShellWindow,
      update: DesktopIpcRendererEvents['article-translation:updated'],
    ) => asker.send('article-translation:updated', update),
    sendCollectionPatched: unlessLocked('collection:patched'),
    sendLibraryPinPatched: unlessLocked('library-pin:patched'),
    sendWeReadStateUpdated: unlessLocked('weread:state-updated'),
    sendWeReadSyncProgress: (progress: WeReadSyncProgress | null) =>
      dispatch(undefined, 'weread:sync-progress', progress),
    /** Gives what the source may see of the store itself. */
    sendFullStoreUpdated: (source: ShellWindow | undefined, store: DesktopStore) => {
      const visible = storeForWindows(store)
      dispatch(source, 'store:updated', visible)
      return visible
    },
    sendUpdateStatusUpdated: (state: AppUpdateState) => dispatch(undefined, 'updates:status', state),
  }
}
