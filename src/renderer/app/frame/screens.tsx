import { Suspense, type ReactNode } from 'react'
import { ErrorBoundary } from '#renderer/app/kit/error-boundary.tsx'
import { createLazyModule, type LazyModule } from '#renderer/app/state/modules/lazy-module.ts'
import { createPreloadEntry } from '#renderer/app/state/modules/preload-entry.ts'
import { useLazyModule } from '#renderer/app/state/modules/use-lazy-module.ts'
import { LibrarySkeleton } from './library-skeleton.tsx'

export const libraryModule = createLazyModule(() => import('#renderer/library/reading-library.tsx'))

export const readingMemoryModule = {
  ...createLazyModule(() => import('#renderer/reading-memory/reading-memory.tsx')),
  key: 'reading-memory',
}

/** The other screens, in the order in which idle time loads them. */
export const preloadEntries = {
  settingsPanels: createPreloadEntry('settings-panels', () => import('./settings-surface.tsx')),
  settingsProvider: createPreloadEntry(
    'settings-provider',
    () => import('#renderer/settings/models/model-settings-dialog.tsx'),
  ),
  settingsAbout: createPreloadEntry(
    'settings-about',
    () => import('#renderer/settings/about/about-settings.tsx'),
  ),
  profileDialog: createPreloadEntry(
    'profile-dialog',
    () => import('#renderer/settings/profile/profile-dialog.tsx'),
  ),
  agents: createPreloadEntry('agents', () => import('#renderer/settings/agents/agent-settings.tsx')),
  stats: createPreloadEntry('stats', () => import('#renderer/statistics/reading-stats-panel.tsx')),
}

export function moduleStatus(key: string) {
  return Object.values(preloadEntries).find((entry) => entry.key === key)?.status
}

interface LazyScreenProps<Module> {
  /** Its key keeps apart the screens that take turns in one place. */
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
