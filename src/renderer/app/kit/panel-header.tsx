import type { ReactNode } from 'react'
import './panel-header.css'

type PanelHeaderProps = { icon: ReactNode; title: ReactNode; description?: ReactNode; action?: ReactNode }

export function PanelHeader({ icon, title, description, action }: PanelHeaderProps) {
  return (
    <header className="ui-panel-header">
      <span className="ui-panel-header-icon" aria-hidden>
        {icon}
      </span>
      <div className="ui-panel-header-text">
        <h2>{title}</h2>
        {description && <p>{description}</p>}
      </div>
      {action}
    </header>
  )
}
