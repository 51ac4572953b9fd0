import { classNames } from '#renderer/app/kit/class-names.ts'
import { textLanguage } from '#renderer/common/item-display.ts'
import type { WeReadBook } from '#shared/sources/weread.ts'
import { safeHttpUrl } from './cover-rules.ts'
import { BookCoverFrame, NativeBook } from './ebook-book.tsx'
import './covers.css'

const TITLE_START = /^.{0,6}/su

/** Sized like `ArticleBook`. Without a picture it is a dark book with the start of its title. */
export function WeReadCover({ book, flat }: { book: Pick<WeReadBook, 'title' | 'cover'>; flat?: boolean }) {
  const className = classNames('weread-book-cover', flat && 'is-plain')
  const imageUrl = safeHttpUrl(book.cover)
  if (imageUrl) return <NativeBook key={imageUrl} imageUrl={imageUrl} className={className} />
  return (
    <BookCoverFrame className={classNames('is-generated-cover', className)}>
      <b dir="auto" lang={textLanguage(book.title)}>
        {TITLE_START.exec(book.title)?.[0]}
      </b>
    </BookCoverFrame>
  )
}
