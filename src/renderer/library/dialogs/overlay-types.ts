import type { ReadingLibraryProps } from '#renderer/app/state/library/library-surface.ts'
import type { Collection } from '#shared/library.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'

/** The dialog that is open over the catalog. */
export type LibraryOverlay =
  | { type: 'create-collection' }
  | { type: 'rename-collection' | 'delete-collection' | 'pick-members'; collection: Collection }
  | { type: 'edit-metadata' | 'item-collections' | 'delete-article'; article: ArticleSummary }

export interface LibraryDialogProps {
  overlay: LibraryOverlay
  library: ReadingLibraryProps
  onCollectionCreated: (collection: Collection) => void
  onClose: () => void
}
