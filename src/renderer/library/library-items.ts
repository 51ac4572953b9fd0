import { t } from '#renderer/app/texts/i18n.ts'
import {
  contentRefKey,
  type ContentRef,
  type LibraryCollectionEntity,
  type LibraryEntity,
  type LibraryPinTarget,
} from '#shared/library.ts'
import type { ArticleSourceType } from '#shared/sources/article-types.ts'

export type ArticleEntity = Extract<LibraryEntity, { source: 'article' }>

/** What can stand on a shelf. */
export type ShelfEntity = ArticleEntity | LibraryCollectionEntity

/** The longest search text that the catalog takes. */
export const MAX_SEARCH_LENGTH = 500

export function isArticleEntity(entity: LibraryEntity): entity is ArticleEntity {
  return entity.kind === 'item' && entity.source === 'article'
}

export function isShelfEntity(entity: LibraryEntity): entity is ShelfEntity {
  return entity.kind === 'col' || isArticleEntity(entity)
}

export function articleRef({ id }: { id: string }): ContentRef {
  return { kind: 'article', id }
}

export function libraryEntityPinTarget(entity: ShelfEntity): LibraryPinTarget {
  return entity.kind === 'col' ? { kind: 'collection', id: entity.collection.id } : articleRef(entity.article)
}

export function libraryEntityKey(entity: ShelfEntity): string {
  return contentRefKey(libraryEntityPinTarget(entity))
}

export function libraryTypeLabel(type: ArticleSourceType): string {
  return t(`library.sources.${type}Short`)
}

/** All three languages write it this way, and a page's first `Intl` date costs the first shelves 20 ms. */
export function formatLibraryShortDate(value: string): string {
  const date = new Date(value)
  if (Number.isNaN(date.getTime())) return value
  return [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0')).join('/')
}
