import type { ReactNode } from 'react'
import type { AppSurface } from '#renderer/app/state/session/navigation.ts'
import type { AppSession } from '#renderer/app/state/session/session-context.tsx'
import type { DesktopStore } from '#shared/library.ts'
import { LazyScreen } from './lazy-screen.tsx'
import { LibrarySurface } from './library-surface.tsx'
import { preloadEntries, readingMemoryModule } from './screens.ts'

interface ActiveSurfaceProps {
  store: DesktopStore
  session: AppSession
}

/** The screen beside the sidebar. */
export function ActiveSurface({ store, session }: ActiveSurfaceProps) {
  const surfaces: Partial<Record<AppSurface, ReactNode>> = {
    library: <LibrarySurface store={store} session={session} />,
    'reading-memory': (
      <LazyScreen module={readingMemoryModule}>
        {({ ReadingMemory }) => (
          <ReadingMemory
            collections={store.collections}
            onOpenEvidenceSource={session.actions.openEvidenceSource}
          />
        )}
      </LazyScreen>
    ),
    agents: (
      <LazyScreen module={preloadEntries.agents}>
        {({ AgentSettings }) => (
          <AgentSettings
            store={store}
            onConfigureRoutes={() => session.actions.openSettingsSection('models')}
          />
        )}
      </LazyScreen>
    ),
    stats: (
      <LazyScreen module={preloadEntries.stats}>
        {({ ReadingStatsPanel }) => (
          <ReadingStatsPanel
            agents={store.agents}
            activity={session.statsActivity}
            readFailed={session.statsReadFailed}
            navigationStartedAt={session.statsNavigationStartedAt}
            onRefresh={session.actions.refreshStats}
          />
        )}
      </LazyScreen>
    ),
    settings: (
      <LazyScreen module={preloadEntries.settingsPanels}>
        {({ SettingsSurface }) => <SettingsSurface store={store} session={session} />}
      </LazyScreen>
    ),
  }
  return surfaces[session.surface]
}
