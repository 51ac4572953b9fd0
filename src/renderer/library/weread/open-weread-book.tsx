import { useLazyModule } from '#renderer/app/state/modules/use-lazy-module.ts'
import type { WeReadBookDetail } from '#shared/sources/weread.ts'
import { weReadBookcaseModule, type WeReadLibrary } from './use-weread-library.ts'
import '#renderer/library/open-article.css'

interface OpenWeReadBookProps {
  detail: WeReadBookDetail
  weRead: WeReadLibrary
  obscured: boolean
  onClose: () => void
}

export function OpenWeReadBook({ detail, weRead, obscured, onClose }: OpenWeReadBookProps) {
  const bookcase = useLazyModule(weReadBookcaseModule)
  const { book } = detail
  const { session, reader } = weRead
  return (
    <div className="library-bookcase-screen">
      {bookcase && (
        <bookcase.WeReadBookcase
          key={book.bookId}
          detail={detail}
          inAppReader={weRead.inAppReader}
          reader={reader?.bookId === book.bookId ? reader : null}
          readerObscured={obscured}
          openMessage={session.openMessage}
          syncing={session.bookSyncing}
          onClose={onClose}
          onOpenExternal={(target) => void weRead.openInWeRead(book, target)}
          onReaderEvent={weRead.onReaderEvent}
          onSync={() => void session.syncBook(book.bookId)}
        />
      )}
    </div>
  )
}
