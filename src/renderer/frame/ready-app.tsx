import { Brain, ChartColumn, Library, UsersRound } from 'lucide-react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { isStoreLocked } from '#renderer/app/state/desktop/store-access.ts'
import { useAppSession } from '#renderer/app/state/session/session-context.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { AppIslandHost } from '#renderer/common/island/app-island-host.tsx'
import type { DesktopStore } from '#shared/library.ts'
import { ActiveSurface } from './active-surface.tsx'
import { AppContent, AppShell } from './app-shell.tsx'
import { IdleModulePreload } from './idle-module-preload.tsx'
import { AppLockGate } from './lock/app-lock-gate.tsx'
import { AppMasthead, SettingsNavButton } from './masthead.tsx'
import { AppMenuButton } from './menu/app-menu-button.tsx'
import { NavActions } from './nav-actions.tsx'
import { OnboardingSurface } from './onboarding-surface.tsx'
import { AppSidebarToggle, useAppSidebar } from './sidebar.tsx'
import { AppUpdateCard } from './update-notices.tsx'
import { WindowDialogs } from './window-dialogs.tsx'

/** The application frame: the sidebar around the active surface. */
export function ReadyApp({ store }: { store: DesktopStore }) {
  const { t } = useTexts()
  const { settings } = store
  const sidebar = useAppSidebar()
  const session = useAppSession({
    appLocked: isStoreLocked(store),
    developerModeEnabled: settings.developerModeEnabled,
    onboardingCompletedAt: settings.onboardingCompletedAt,
  })

  if (session.showOnboarding) return <OnboardingSurface settings={settings} session={session} />
  const frame = (
    <AppShell className={classNames(session.readerOpen && 'is-reader-open', ...sidebar.className)}>
      <IdleModulePreload />
      <AppMasthead settings={settings}>
        <SettingsNavButton
          active={session.surface === 'library'}
          icon={<Library />}
          label={t('nav.library')}
          onClick={session.actions.openLibraryOrLeaveCollection}
        />
        <SettingsNavButton
          active={session.surface === 'reading-memory'}
          icon={<Brain />}
          label={t('nav.readingMemory')}
          onClick={session.actions.openReadingMemory}
        />
        <SettingsNavButton
          active={session.surface === 'agents'}
          icon={<UsersRound />}
          label={t('nav.agents')}
          onClick={session.actions.openAgents}
        />
        <SettingsNavButton
          active={session.surface === 'stats'}
          icon={<ChartColumn />}
          label={t('nav.stats')}
          onClick={session.actions.openStats}
        />
        <AppUpdateCard />
        <NavActions user={store.user} session={session} />
      </AppMasthead>
      <AppContent onTransitionEnd={sidebar.onContentTransitionEnd}>
        <ActiveSurface store={store} session={session} />
      </AppContent>
      <AppSidebarToggle collapsed={sidebar.collapsed} onToggle={sidebar.toggle} />
      <AppMenuButton />
      <WindowDialogs store={store} session={session} />
      <AppIslandHost />
    </AppShell>
  )
  return <AppLockGate>{frame}</AppLockGate>
}
