import type { AppSession } from '#renderer/app/state/session/session-context.tsx'
import { LazyScreen, preloadEntries } from './screens.tsx'

/** The dialogs that may stand over any surface. */
export function WindowDialogs({ session }: { session: AppSession }) {
  const { actions } = session
  return (
    <>
      {session.profileDialogOpen && (
        <LazyScreen module={preloadEntries.profileDialog} fallback={null}>
          {({ UserProfileSettingsDialog }) => (
            <UserProfileSettingsDialog
              sourceRect={session.profileDialogSourceRect}
              onClose={actions.closeProfileDialog}
            />
          )}
        </LazyScreen>
      )}
    </>
  )
}
