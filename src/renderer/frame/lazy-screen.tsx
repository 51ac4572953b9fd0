import { Suspense, type ReactNode } from 'react'
import { ErrorBoundary } from '#renderer/app/kit/error-boundary.tsx'
import type { LazyModule } from '#renderer/app/kit/lazy-module.ts'
import { useLazyModule } from '#renderer/app/state/modules/use-lazy-module.ts'
import { LibrarySkeleton } from './library-skeleton.tsx'

interface LazyScreenProps<Module> {
  /**
   * Screens that replace each other in the same place have different keys, so that the error of one isn't shown for the
   * next.
   */
  module: LazyModule<Module> & { key?: string }
  fallback?: ReactNode
  children: (module: Module) => ReactNode
}

/** Shows a screen once its module is there. A failure stays inside the panel and can be retried. */
export function LazyScreen<Module>({ fallback = <LibrarySkeleton />, ...props }: LazyScreenProps<Module>) {
  return (
    <ErrorBoundary key={props.module.key}>
      <Suspense fallback={fallback}>
        <LoadedScreen {...props} fallback={fallback} />
      </Suspense>
    </ErrorBoundary>
  )
}

function LoadedScreen<Module>({ module, fallback, children }: LazyScreenProps<Module>) {
  const loaded = useLazyModule(module)
  return loaded ? children(loaded) : fallback
}
