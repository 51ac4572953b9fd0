import { ArticleBook } from '#renderer/common/covers/article-book.tsx'
import { articleDisplayTitle, textLanguage } from '#renderer/common/item-display.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { formatLibraryShortDate, libraryTypeLabel } from './library-items.ts'
import './item-row.css'

/** A small cover with the item's title and type beside it, for a row that its parent lays out. */
export function ItemRow({ article, date }: { article: ArticleSummary; date?: string }) {
  const title = articleDisplayTitle(article)
  return (
    <>
      <span className="library-item-row-cover">
        <ArticleBook article={article} flat />
      </span>
      <span className="library-item-row-copy">
        <b title={title} lang={textLanguage(title)}>
          {title}
        </b>
        <small>
          {libraryTypeLabel(article.sourceType)}
          {date && <time dateTime={date}>{formatLibraryShortDate(date)}</time>}
        </small>
      </span>
    </>
  )
}
