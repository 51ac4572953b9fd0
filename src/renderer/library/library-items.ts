import { t } from '#renderer/app/texts/i18n.ts'
import { libraryCatalogItemRef } from '#renderer/common/library-item.ts'
import {
  contentRefKey,
  type ContentRef,
  type LibraryEntity,
  type LibraryItemEntity,
  type LibraryPinTarget,
} from '#shared/library.ts'
import type { LibraryContentSourceId } from '#shared/settings-types.ts'

export type ArticleEntity = Extract<LibraryEntity, { source: 'article' }>
export type WeReadEntity = Extract<LibraryEntity, { source: 'weread' }>

export function isArticleEntity(entity: LibraryEntity): entity is ArticleEntity {
  return entity.kind === 'item' && entity.source === 'article'
}

export function isItemEntity(entity: LibraryEntity): entity is LibraryItemEntity {
  return entity.kind === 'item'
}

export function articleRef({ id }: { id: string }): ContentRef {
  return { kind: 'article', id }
}

export function libraryEntityPinTarget(entity: LibraryEntity): LibraryPinTarget {
  return entity.kind === 'col'
    ? { kind: 'collection', id: entity.collection.id }
    : libraryCatalogItemRef(entity)
}

export function libraryEntityKey(entity: LibraryEntity): string {
  return contentRefKey(libraryEntityPinTarget(entity))
}

export function libraryTypeLabel(type: LibraryContentSourceId): string {
  return t(`library.sources.${type}Short`)
}
