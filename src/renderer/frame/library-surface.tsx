import { ErrorBoundary } from '#renderer/app/kit/error-boundary.tsx'
import { useArticleActions } from '#renderer/app/state/actions/article-actions.ts'
import { useAppCollectionStoreActions } from '#renderer/app/state/actions/collection-actions.ts'
import { useSettingsSaver } from '#renderer/app/state/actions/settings-saver.ts'
import { useDesktopStore } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import type { AppSession } from '#renderer/app/state/session/session-context.tsx'
import { ReadingLibrary } from '#renderer/library/reading-library.tsx'
import type { DesktopStore } from '#shared/library.ts'

interface LibrarySurfaceProps {
  store: DesktopStore
  session: AppSession
}

/** Connects the library screen to the window's stores. */
export function LibrarySurface({ store, session }: LibrarySurfaceProps) {
  const desktop = useDesktopStore(({ libraryCatalogRevision, getStore, applyStore }) => ({
    libraryCatalogRevision,
    getStore,
    applyStore,
  }))
  const articleActions = useArticleActions()
  const collectionActions = useAppCollectionStoreActions(desktop)
  const saveSettings = useSettingsSaver()

  return (
    <ErrorBoundary>
      <ReadingLibrary
        agents={store.agents}
        articleActions={articleActions}
        catalogRevision={desktop.libraryCatalogRevision}
        collections={store.collections}
        collectionMembers={store.collectionMembers}
        settings={store.settings}
        openArticleTarget={session.pendingOpenArticle}
        weReadObscured={session.topLevelModalOpen}
        onArticleOpened={session.actions.setPendingArticleOpened}
        onReadingModeChange={session.actions.setReaderOpen}
        onCreateCollection={collectionActions.createCollection}
        onRenameCollection={collectionActions.renameCollection}
        onDeleteCollection={collectionActions.deleteCollection}
        onAddCollectionMembers={collectionActions.addCollectionMembers}
        onRemoveCollectionMember={collectionActions.removeCollectionMember}
        onSetLibraryPin={collectionActions.setLibraryPin}
        onSaveSettings={saveSettings}
      />
    </ErrorBoundary>
  )
}
