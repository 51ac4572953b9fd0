import { libraryChannels } from '#ipc/library.ts'
import { validateDesktopIpcInvokeArgs } from '#ipc/schemas/validate.ts'
import { lazy } from '#main/app/lazy.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import type { DesktopIpcHandlerContext, StartupStoreResult } from '#main/ipc/context.ts'
import type { Handlers } from '#main/ipc/requests.ts'
import type { CollectionStorePatch } from '#shared/library.ts'
import type { ShellWindow } from '#shell/types.ts'

const catalog = lazy(() => import('#main/store/library/library-catalog-repository.ts'))
const collections = lazy(() => import('#main/store/library/collection-repository.ts'))
const distillations = lazy(() => import('#main/store/library/distillation-library-repository.ts'))

export function libraryHandlers({
  sendCollectionPatched,
  sendLibraryPinPatched,
  startupStoreInitialization,
}: DesktopIpcHandlerContext): Handlers<typeof libraryChannels> {
  // Errors are ignored, because the window's own request will report them.
  warmUpCatalog(startupStoreInitialization()).catch(() => {})

  function published<Patch extends CollectionStorePatch>(sender: ShellWindow, patch: Patch): Patch {
    sendCollectionPatched(sender, patch)
    return patch
  }

  return {
    'library-catalog:list': async ({ db }, request) => (await catalog()).listLibraryCatalog(db, request),
    'distillation-library:list': async ({ db }, request) =>
      (await distillations()).listDistillationLibrary(db, request),
    'library-collection:list': async ({ db }) => (await collections()).listCollections(db),
    'library-collection:create': async ({ sender, db }, input) => {
      const created = (await collections()).createCollection(db, input)
      sendCollectionPatched(sender, created.patch)
      return created
    },
    'library-collection:rename': async ({ sender, db }, input) =>
      published(sender, (await collections()).renameCollection(db, input)),
    'library-collection:delete': async ({ sender, db }, id) =>
      published(sender, (await collections()).deleteCollection(db, id)),
    'library-collection:add-members': async ({ sender, db }, input) =>
      published(sender, (await collections()).addCollectionMembers(db, input)),
    'library-collection:remove-member': async ({ sender, db }, input) =>
      published(sender, (await collections()).removeCollectionMember(db, input)),
    'library-pin:list': async ({ db }) => (await collections()).listLibraryPins(db),
    'library-pin:set': async ({ sender, db }, input) => {
      const patch = (await collections()).setLibraryPin(db, input)
      sendLibraryPinPatched(sender, patch)
      return patch
    },
  }
}

/** Runs the window's first query in advance. This fills the caches, so that the window gets its catalog sooner. */
async function warmUpCatalog(startup: Promise<StartupStoreResult>): Promise<void> {
  const { ok } = await startup
  const { listLibraryCatalog } = await catalog()
  const [request] = await validateDesktopIpcInvokeArgs('library-catalog:list', [
    { scope: { kind: 'library' } },
  ])
  if (ok) await withDatabaseLease((db) => listLibraryCatalog(db, request))
}
