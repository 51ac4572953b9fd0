import type { ComponentProps } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'

interface StatsHeadingProps {
  title: string
  description: string
}

export function StatsHeading({ title, description }: StatsHeadingProps) {
  return (
    <header className="stats-heading">
      <h3>{title}</h3>
      <p>{description}</p>
    </header>
  )
}

export function StatsCard({
  title,
  description,
  className,
  children,
  ...props
}: StatsHeadingProps & ComponentProps<'section'>) {
  return (
    <section className={classNames('stats-card', className)} {...props}>
      <StatsHeading title={title} description={description} />
      {children}
    </section>
  )
}

/** Stands for what is still on its way. */
export function PlaceholderBars() {
  return (
    <span className="stats-placeholder">
      <i />
      <i />
      <i />
    </span>
  )
}
