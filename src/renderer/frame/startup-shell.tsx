import { ChartColumn, Library, UsersRound } from 'lucide-react'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { AppContent, AppShell } from './app-shell.tsx'
import { LibrarySkeleton } from './library-skeleton.tsx'
import { AppMasthead, SettingsNavButton } from './masthead.tsx'

/** Shown while the library is loading. */
export function StartupShell() {
  const { t } = useTexts()
  return (
    <AppShell>
      <AppMasthead>
        <SettingsNavButton active icon={<Library />} label={t('startup.library')} />
        <SettingsNavButton active={false} icon={<UsersRound />} label={t('startup.agents')} />
        <SettingsNavButton active={false} icon={<ChartColumn />} label={t('startup.stats')} />
      </AppMasthead>
      <AppContent>
        <LibrarySkeleton />
      </AppContent>
    </AppShell>
  )
}
