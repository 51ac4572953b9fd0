import { Volume2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { playAppSoundEffect } from '#renderer/app/kit/sounds.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { AppSettings } from '#shared/settings-types.ts'
import './masthead.css'

const PRODUCT_NAME = 'Varelith'

/** The sidebar: the wordmark above the main navigation, whose entries are the children. */
export function AppMasthead({ settings, children }: { settings?: AppSettings; children: ReactNode }) {
  const { t } = useTexts()
  return (
    <header className="app-masthead">
      <BrandTitle settings={settings} />
      <nav className="app-nav" aria-label={t('nav.main')}>
        {children}
      </nav>
    </header>
  )
}

/** Without `onClick` the button is disabled. */
export function SettingsNavButton(props: {
  active: boolean
  icon?: ReactNode
  label: string
  onClick?: () => void
}) {
  return (
    <button
      type="button"
      className={classNames('app-nav-button', props.active && 'is-active')}
      aria-current={props.active ? 'page' : undefined}
      disabled={!props.onClick}
      onClick={props.onClick}
    >
      {props.icon}
      <span>{props.label}</span>
    </button>
  )
}

function BrandTitle({ settings }: { settings?: AppSettings }) {
  const { t } = useTexts()
  return (
    <h1 className="app-brand">
      <button
        type="button"
        aria-label={`${PRODUCT_NAME} · ${t('brandPronounce')}`}
        onClick={() => playAppSoundEffect('brand.pronunciation', settings)}
      >
        {PRODUCT_NAME}
        <Volume2 size={15} aria-hidden />
      </button>
    </h1>
  )
}
