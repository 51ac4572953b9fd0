import type { ReactNode } from 'react'
import { createPreloadEntry } from '#renderer/app/state/modules/preload-entry.ts'
import type { AppSession } from '#renderer/app/state/session/session-context.tsx'
import type { SettingsSection } from '#renderer/app/state/session/session-state.ts'
import { DataManagementSettings } from '#renderer/settings/data/data-settings.tsx'
import { GeneralSettings } from '#renderer/settings/general/general-settings.tsx'
import { SettingsSectionShell } from '#renderer/settings/settings-section-shell.tsx'
import { ShortcutSettings } from '#renderer/settings/shortcuts/shortcut-settings.tsx'
import { DataSourcesPanel } from '#renderer/settings/weread/data-sources-panel.tsx'
import type { DesktopStore } from '#shared/library.ts'
import { LazyScreen, preloadEntries } from './screens.tsx'

/** For developers only, so idle time does not load it. */
const tracePanelModule = createPreloadEntry(
  'settings-traces',
  () => import('#renderer/settings/traces/trace-panel.tsx'),
)

/** The settings' frame with the sections that load along with it. */
export function SettingsSurface({ store, session }: { store: DesktopStore; session: AppSession }) {
  const sections: Partial<Record<SettingsSection, ReactNode>> = {
    collection: <GeneralSettings />,
    models: (
      <LazyScreen module={preloadEntries.settingsProvider}>
        {({ ProviderSettings }) => <ProviderSettings providers={store.providers} />}
      </LazyScreen>
    ),

    dataSources: <DataSourcesPanel />,
    shortcuts: <ShortcutSettings />,
    data: <DataManagementSettings />,
    aiTrace: (
      <LazyScreen module={tracePanelModule}>
        {({ AiTraceSettingsPanel }) => (
          <AiTraceSettingsPanel agents={store.agents} providers={store.providers} />
        )}
      </LazyScreen>
    ),
    about: (
      <LazyScreen module={preloadEntries.settingsAbout}>
        {({ AboutSettings }) => (
          <AboutSettings settings={store.settings} onStartOnboarding={session.actions.startOnboarding} />
        )}
      </LazyScreen>
    ),
  }

  return (
    <SettingsSectionShell
      activeSection={session.settingsSection}
      developerModeEnabled={store.settings.developerModeEnabled}
      onSectionChange={session.actions.changeSettingsSection}
    >
      {sections[session.settingsSection]}
    </SettingsSectionShell>
  )
}
