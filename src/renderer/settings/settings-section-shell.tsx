import { Blocks, Database, Info, Keyboard, KeyRound, Route, Settings, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import type { SettingsSection } from '#renderer/app/state/session/session-state.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import './settings-section-shell.css'

const settingsSections: [SettingsSection, LucideIcon][] = [
  ['collection', Settings],
  ['models', KeyRound],
  ['dataSources', Blocks],
  ['shortcuts', Keyboard],
  ['data', Database],
  ['aiTrace', Route],
  ['about', Info],
]

interface SettingsSectionShellProps {
  activeSection: SettingsSection
  developerModeEnabled?: boolean
  onSectionChange: (section: SettingsSection) => void
  children: ReactNode
}

export function SettingsSectionShell(props: SettingsSectionShellProps) {
  const { activeSection, developerModeEnabled, onSectionChange, children } = props
  const { t } = useTexts()
  const visible = settingsSections.filter(([section]) => section !== 'aiTrace' || developerModeEnabled)

  return (
    <div className="settings-frame">
      <div className="settings-layout">
        <nav className="settings-nav" aria-label={t('settings.navLabel')}>
          {visible.map(([section, Icon]) => (
            <button
              key={section}
              type="button"
              className={classNames('app-nav-button has-label-tip', section === activeSection && 'is-active')}
              aria-current={section === activeSection ? 'page' : undefined}
              aria-label={t(`settings.sections.${section}`)}
              onClick={() => onSectionChange(section)}
            >
              <Icon size={17} />
              <span>{t(`settings.sections.${section}`)}</span>
            </button>
          ))}
        </nav>
        <div key={activeSection} className="settings-content">
          {children}
        </div>
      </div>
    </div>
  )
}
