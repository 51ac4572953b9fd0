import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import './app-shell.css'

export function AppShell({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <main className={classNames('app-shell', `is-${getDesktopApi().platform}`, className)}>{children}</main>
  )
}

/** The panel beside the sidebar. Its inner element keeps absolutely positioned content out of the panel's padding. */
export function AppContent({ children, ...props }: ComponentProps<'section'>) {
  return (
    <section className="app-content" {...props}>
      <div className="app-surface">{children}</div>
    </section>
  )
}
