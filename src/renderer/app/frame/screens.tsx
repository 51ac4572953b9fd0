import { Suspense, type ReactNode } from 'react'
import { ErrorBoundary } from '#renderer/app/kit/error-boundary.tsx'
import { createLazyModule, type LazyModule } from '#renderer/app/state/modules/lazy-module.ts'
import { useLazyModule } from '#renderer/app/state/modules/use-lazy-module.ts'
import { LibrarySkeleton } from './library-skeleton.tsx'

export const libraryModule = createLazyModule(() => import('#renderer/library/reading-library.tsx'))

/** A failure is left to `LazyScreen`, which loads again and shows it. */
export function preloadReadingLibrary() {
  void Promise.allSettled([libraryModule.load()])
}

interface LazyScreenProps<Module> {
  module: LazyModule<Module>
  children: (module: Module) => ReactNode
}

/** Shows a screen once its module is there. A failure stays inside the panel and can be retried. */
export function LazyScreen<Module>(props: LazyScreenProps<Module>) {
  return (
    <ErrorBoundary>
      <Suspense fallback={<LibrarySkeleton />}>
        <LoadedScreen {...props} />
      </Suspense>
    </ErrorBoundary>
  )
}

function LoadedScreen<Module>({ module, children }: LazyScreenProps<Module>) {
  const loaded = useLazyModule(module)
  return loaded ? children(loaded) : <LibrarySkeleton />
}
