import { FlatItemCover } from '#renderer/common/covers/item-cover.tsx'
import { textLanguage } from '#renderer/common/item-display.ts'
import { formatLibraryShortDate, libraryItemTitle, libraryItemType } from '#renderer/common/library-item.ts'
import type { LibraryItemEntity } from '#shared/library.ts'
import { libraryTypeLabel } from './library-items.ts'
import './item-row.css'

/** A small cover, and the item's title and type. The parent element places them beside each other. */
export function ItemRow({ item, date }: { item: LibraryItemEntity; date?: string }) {
  const title = libraryItemTitle(item)
  return (
    <>
      <span className="row-cover">
        <FlatItemCover item={item} />
      </span>
      <span className="library-item-row-copy">
        <b title={title} dir="auto" lang={textLanguage(title)}>
          {title}
        </b>
        <small>
          {libraryTypeLabel(libraryItemType(item))}
          {date && <time dateTime={date}>{formatLibraryShortDate(date)}</time>}
        </small>
      </span>
    </>
  )
}
