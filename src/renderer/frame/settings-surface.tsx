import type { ReactNode } from 'react'
import type { AppSession } from '#renderer/app/state/session/session-context.tsx'
import type { SettingsSection } from '#renderer/app/state/session/session-state.ts'
import { DataManagementSettings } from '#renderer/settings/data/data-settings.tsx'
import { GeneralSettings } from '#renderer/settings/general/general-settings.tsx'
import { SettingsSectionShell } from '#renderer/settings/settings-section-shell.tsx'
import { ShortcutSettings } from '#renderer/settings/shortcuts/shortcut-settings.tsx'
import { DataSourcesPanel } from '#renderer/settings/weread/data-sources-panel.tsx'
import type { DesktopStore } from '#shared/library.ts'
import { LazyScreen } from './lazy-screen.tsx'
import { settingsModules } from './settings-modules.ts'

export function SettingsSurface({ store, session }: { store: DesktopStore; session: AppSession }) {
  const sections: Partial<Record<SettingsSection, ReactNode>> = {
    collection: <GeneralSettings />,
    models: (
      <LazyScreen module={settingsModules.provider}>
        {({ ProviderSettings }) => <ProviderSettings providers={store.providers} />}
      </LazyScreen>
    ),
    dataSources: <DataSourcesPanel />,
    shortcuts: <ShortcutSettings />,
    data: <DataManagementSettings />,
    aiTrace: (
      <LazyScreen module={settingsModules.traces}>
        {({ AiTraceSettingsPanel }) => (
          <AiTraceSettingsPanel agents={store.agents} providers={store.providers} />
        )}
      </LazyScreen>
    ),
    about: (
      <LazyScreen module={settingsModules.about}>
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
