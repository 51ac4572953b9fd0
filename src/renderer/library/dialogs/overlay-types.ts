import type { ReadingLibraryProps } from '#renderer/app/state/library/library-surface.ts'
import type { Collection, LibraryItemEntity } from '#shared/library.ts'
import type { LibraryContentSourceId } from '#shared/settings-types.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'

/** The dialog that is open over the catalog. */
export type LibraryOverlay =
  | { type: 'create-collection' }
  | { type: 'rename-collection' | 'delete-collection' | 'pick-members'; collection: Collection }
  | { type: 'edit-metadata' | 'delete-article'; article: ArticleSummary }
  | { type: 'item-collections'; item: LibraryItemEntity }

export interface LibraryDialogProps {
  overlay: LibraryOverlay
  library: ReadingLibraryProps
  availableTypes: readonly LibraryContentSourceId[]
  onCollectionCreated: (collection: Collection) => void
  onClose: () => void
}
