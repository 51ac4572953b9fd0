import type { ReactNode } from 'react'
import type { AppSettings } from '#shared/settings-types.ts'

export interface GeneralGroupProps {
  /** The draft, which is ahead of the stored settings while a save runs. */
  settings: AppSettings
  status: ReactNode
  onChange: (change: Partial<AppSettings>) => void
}
