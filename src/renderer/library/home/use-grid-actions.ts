import { useMemo } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { ReadingLibraryProps } from '#renderer/app/state/library/library-surface.ts'
import type { LibraryOverlay } from '#renderer/library/dialogs/overlay-types.ts'
import { articleRef, libraryEntityPinTarget } from '#renderer/library/library-items.ts'
import { reportFailure } from '#renderer/library/report-failure.ts'
import type { LibraryGridActions } from '#renderer/library/shelf/grid-actions.ts'

interface GridPorts extends Pick<ReadingLibraryProps, 'onRemoveCollectionMember' | 'onSetLibraryPin'> {
  activeCollectionId: string | undefined
  showOverlay: (overlay: LibraryOverlay) => void
  openArticle: LibraryGridActions['openArticle']
  openCollection: LibraryGridActions['openCollection']
}

/** The table keeps its identity within a list, so that the shelves are drawn again only for a new page. */
export function useGridActions(ports: GridPorts): LibraryGridActions {
  const { activeCollectionId, showOverlay, onRemoveCollectionMember, onSetLibraryPin } = ports
  const openArticle = useStableCallback(ports.openArticle)
  const openCollection = useStableCallback(ports.openCollection)

  return useMemo<LibraryGridActions>(
    () => ({
      openArticle,
      openCollection,
      editArticleMetadata: (article) => showOverlay({ type: 'edit-metadata', article }),
      manageItemCollections: (article) => showOverlay({ type: 'item-collections', article }),
      requestArticleDeletion: (article) => showOverlay({ type: 'delete-article', article }),
      openCollectionPicker: (collection) => showOverlay({ type: 'pick-members', collection }),
      renameCollection: (collection) => showOverlay({ type: 'rename-collection', collection }),
      requestCollectionDeletion: (collection) => showOverlay({ type: 'delete-collection', collection }),
      setPinned(entity, pinned) {
        const target = libraryEntityPinTarget(entity)
        onSetLibraryPin({ target, pinned }).catch(reportFailure('library.collection.pinSaveFailed'))
      },
      ...(activeCollectionId && {
        removeCollectionMember(article) {
          const removal = onRemoveCollectionMember(activeCollectionId, articleRef(article))
          removal.catch(reportFailure('library.collection.saveFailed'))
        },
      }),
    }),
    [activeCollectionId, showOverlay, onRemoveCollectionMember, onSetLibraryPin, openArticle, openCollection],
  )
}
