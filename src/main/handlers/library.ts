import type { DesktopIpcHandlerContext } from '#main/ipc/context.ts'
import { lazy } from '#main/app/lazy.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import type { CollectionStorePatch } from '#shared/library.ts'
import type { ShellWindow } from '#shell/types.ts'

const storeCollections = lazy(() => import('#main/store/store-collections.ts'))

export function registerLibraryCollectionIpc({
  handleDesktopIpc,
  sendCollectionPatched,
  sendLibraryPinPatched,
  startupStoreInitialization,
}: Pick<
  DesktopIpcHandlerContext,
  'handleDesktopIpc' | 'sendCollectionPatched' | 'sendLibraryPinPatched' | 'startupStoreInitialization'
>): void {
  // Every start asks for the catalog, and the process is idle until the page is up. That request reports a failure.
  startupStoreInitialization()
    .then(async ({ ok }) => {
      const { listLibraryCatalog } = await storeCollections()
      if (ok) await withDatabaseLease(() => listLibraryCatalog({ scope: { kind: 'library' } }))
    })
    .catch(() => {})

  function published<Patch extends CollectionStorePatch>(sender: ShellWindow, patch: Patch): Patch {
    sendCollectionPatched(sender, patch)
    return patch
  }

  handleDesktopIpc('library-catalog:list', async (_sender, request) =>
    (await storeCollections()).listLibraryCatalog(request),
  )
  handleDesktopIpc('distillation-library:list', async (_sender, request) =>
    (await storeCollections()).listDistillationLibrary(request),
  )

  handleDesktopIpc('library-collection:list', async () => (await storeCollections()).listCollections())
  handleDesktopIpc('library-collection:create', async (sender, input) => {
    const created = (await storeCollections()).createCollection(input)
    sendCollectionPatched(sender, created.patch)
    return created
  })
  handleDesktopIpc('library-collection:rename', async (sender, input) =>
    published(sender, (await storeCollections()).renameCollection(input)),
  )
  handleDesktopIpc('library-collection:delete', async (sender, id) =>
    published(sender, (await storeCollections()).deleteCollection(id)),
  )
  handleDesktopIpc('library-collection:add-members', async (sender, input) =>
    published(sender, (await storeCollections()).addCollectionMembers(input)),
  )
  handleDesktopIpc('library-collection:remove-member', async (sender, input) =>
    published(sender, (await storeCollections()).removeCollectionMember(input)),
  )

  handleDesktopIpc('library-pin:list', async () => (await storeCollections()).listLibraryPins())
  handleDesktopIpc('library-pin:set', async (sender, input) => {
    const patch = (await storeCollections()).setLibraryPin(input)
    sendLibraryPinPatched(sender, patch)
    return patch
  })
}
