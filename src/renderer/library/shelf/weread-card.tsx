import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { WeReadCover } from '#renderer/common/covers/weread-cover.tsx'
import { weReadBookTitle } from '#renderer/common/item-display.ts'
import { weReadBookLibraryDate, weReadBookProgress } from '#renderer/common/library-item.ts'
import type { WeReadEntity } from '#renderer/library/library-items.ts'
import type { CardProps } from './grid-actions.ts'
import { ItemCounts, ItemFacts } from './item-parts.tsx'
import { LibraryShelfItem } from './shelf-item.tsx'

export function WeReadLibraryCard({ entity, actions }: CardProps<WeReadEntity>) {
  const { t } = useTexts()
  const { weread: book } = entity
  const title = weReadBookTitle(book)
  return (
    <LibraryShelfItem
      entity={entity}
      actions={actions}
      title={title}
      author={book.author || t('library.fallback.weread')}
      openLabel={t('library.actions.openWeRead', { title })}
      onOpen={() => actions.openWeReadBook(book)}
      cover={<WeReadCover book={book} />}
      progress={weReadBookProgress(book)}
      facts={<ItemFacts date={weReadBookLibraryDate(book)} type="weread" />}
      counts={<ItemCounts annotations={book.noteCount} distillations={0} />}
    />
  )
}
