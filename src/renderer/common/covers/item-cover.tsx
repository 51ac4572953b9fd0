import type { LibraryItemEntity } from '#shared/library.ts'
import { ArticleBook } from './article-book.tsx'
import { WeReadCover } from './weread-cover.tsx'

/** The flat cover of any item of the catalog, for lists and crates. */
export function FlatItemCover({ item }: { item: LibraryItemEntity }) {
  return item.source === 'article' ? (
    <ArticleBook article={item.article} flat />
  ) : (
    <WeReadCover book={item.weread} flat />
  )
}
