import type { ReactNode } from 'react'
import './figure-cards.css'

export interface Figure {
  label: string
  value: ReactNode
  hint?: string
}

/** A few key figures side by side, three to a row. */
export function FigureCards({ figures }: { figures: Figure[] }) {
  return (
    <dl className="figure-cards">
      {figures.map(({ label, value, hint }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>
            {value}
            {hint && <small>{hint}</small>}
          </dd>
        </div>
      ))}
    </dl>
  )
}
