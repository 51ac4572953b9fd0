import type { ShelfEntity } from '#renderer/library/library-items.ts'
import type { Collection } from '#shared/library.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'

/** Every choice that a card offers. The cards only report them. */
export interface LibraryGridActions {
  openArticle: (article: ArticleSummary) => void
  editArticleMetadata: (article: ArticleSummary) => void
  manageItemCollections: (article: ArticleSummary) => void
  requestArticleDeletion: (article: ArticleSummary) => void
  /** Only while a collection is open. */
  removeCollectionMember?: (article: ArticleSummary) => void
  openCollection: (collection: Collection) => void
  openCollectionPicker: (collection: Collection) => void
  renameCollection: (collection: Collection) => void
  requestCollectionDeletion: (collection: Collection) => void
  setPinned: (entity: ShelfEntity, pinned: boolean) => void
}

export interface CardProps<Entity> {
  entity: Entity
  actions: LibraryGridActions
}
