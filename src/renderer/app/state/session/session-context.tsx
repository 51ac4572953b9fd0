import { createStoreContext } from '#renderer/app/state/store-context.tsx'
import { libraryNavigation } from './navigation.ts'
import { visibleSettingsSection, type AppSessionState } from './session-state.ts'

export const {
  Provider: AppSessionStoreProvider,
  useApi: useAppSessionStoreApi,
  useOptionalApi: useOptionalAppSessionStoreApi,
  useSelection: useAppSessionStore,
} = createStoreContext<AppSessionState>('AppSessionStoreProvider')

export type AppSession = ReturnType<typeof useAppSession>

/** The session without the library query, so that typing a search text doesn't render the window's frame again. */
export function useAppSession(input: {
  appLocked: boolean
  developerModeEnabled: boolean
  onboardingCompletedAt: string | undefined
}) {
  return useAppSessionStore((state) => ({
    surface: state.navigation.surface,
    readerOpen: libraryNavigation(state.navigation).readerOpen,
    pendingOpenArticle: libraryNavigation(state.navigation).pendingOpenArticle,
    settingsSection: visibleSettingsSection(state.requestedSettingsSection, input.developerModeEnabled),
    showOnboarding: !input.appLocked && (state.onboardingForced || !input.onboardingCompletedAt),
    topLevelModalOpen:
      input.appLocked ||
      state.modelSettingsDialogOpen ||
      state.profileDialogOpen ||
      state.updateDialog.dialog !== null,
    onboardingFlowKey: state.onboardingFlowKey,
    statsActivity: state.statsActivity,
    statsReadFailed: state.statsReadFailed,
    statsNavigationStartedAt: state.statsNavigationStartedAt,
    modelSettingsDialogOpen: state.modelSettingsDialogOpen,
    profileDialogOpen: state.profileDialogOpen,
    profileDialogSourceRect: state.profileDialogSourceRect,
    actions: state.actions,
  }))
}

export function useLibrarySession() {
  return useAppSessionStore((state) => ({
    importDialog: libraryNavigation(state.navigation).importDialog,
    weReadSyncing: state.weReadLibrarySyncing,
    actions: state.actions,
  }))
}
