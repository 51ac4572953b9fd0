import { assertAppUnlocked } from '#main/app/lock-state.ts'
import { taskProviderRoute } from '#main/assistants/agent-routing.ts'
import { readDatabaseLifecycle, withDatabaseLease, type WritableDatabase } from '#main/db/connection.ts'
import { sha256Hex } from '#main/store/reading-memory/source-version.ts'
import { readSettingsAndProviders, saveRemoteConsent } from '#main/store/store-reading-memory.ts'
import type { Provider } from '#shared/providers.ts'
import type { ReadingMemoryProviderContext } from '#shared/reading-memory-requests.ts'
import { sessionExpired } from './requests.ts'

/** What one step of a request sees. Between two steps any of it may change. */
export interface ReadingMemoryRequestContext {
  db: WritableDatabase
  generation: number
  provider: Provider | undefined
  /** The provider and the consent, as a window is told them. */
  route: ReadingMemoryProviderContext
}

export type Step = <Result>(
  operation: (context: ReadingMemoryRequestContext) => Result | Promise<Result>,
) => Promise<Result>

/**
 * Runs each step in a lease of its own. It fails once the signal has fired, while the application is locked, and
 * when the database is no longer that of `generation` or, without one, of the first step.
 */
export function requestSteps({
  signal,
  generation,
}: { signal?: AbortSignal; generation?: number } = {}): Step {
  let pinned = generation
  return async (operation) => {
    try {
      return await withDatabaseLease((db) => {
        signal?.throwIfAborted()
        const context = readContext(db)
        if (context.generation !== (pinned ??= context.generation)) throw sessionExpired()
        return operation(context)
      })
    } finally {
      signal?.throwIfAborted()
    }
  }
}

/** The only way by which the consent to remote use is given. */
export function confirmPrivacy(): Promise<void> {
  return requestSteps()(({ db }) => saveRemoteConsent(db))
}

function readContext(db: WritableDatabase): ReadingMemoryRequestContext {
  const { settings, providers } = readSettingsAndProviders(db)
  assertAppUnlocked()
  const provider = taskProviderRoute(providers, settings, 'readingAssistant')
  return {
    db,
    generation: readDatabaseLifecycle().generation,
    provider,
    route: {
      provider: provider
        ? { id: provider.id, name: provider.name, type: provider.type, modelName: provider.modelName }
        : null,
      routeRevision: readingMemoryProviderRevision(provider),
      remoteConsentRequired: !settings.readingMemoryRemoteConsent,
    },
  }
}

/** Changes with where evidence would go, and not with the provider's name or key. */
function readingMemoryProviderRevision(provider: Provider | undefined): string {
  return sha256Hex(
    JSON.stringify(provider ? [provider.id, provider.type, provider.baseUrl, provider.modelName] : null),
  )
}
