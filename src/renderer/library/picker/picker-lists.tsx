import { GripVertical, Plus, X } from 'lucide-react'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { ReaderTooltip, ReaderTooltipProvider } from '#renderer/app/kit/tooltip.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { ArticleBook } from '#renderer/common/covers/article-book.tsx'
import { articleDisplayTitle } from '#renderer/common/item-display.ts'
import { ItemRow } from '#renderer/library/item-row.tsx'
import { articleRef, type ArticleEntity } from '#renderer/library/library-items.ts'
import type { ContentRef } from '#shared/library.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { useLibraryDraggable, useLibraryDroppable } from './library-dnd.tsx'
import { CollectionPickerGuide } from './picker-guide.tsx'

type Toggle = (article: ArticleSummary) => void

export function CollectionPickerItem({ item, onToggle }: { item: ArticleEntity; onToggle: Toggle }) {
  const { t } = useTexts()
  const { article } = item
  const title = articleDisplayTitle(article)
  const row = <ItemRow article={article} date={item.sortTime} />
  const preview = (
    <div className="collection-picker-preview" aria-hidden>
      {row}
    </div>
  )
  const { ref, handleRef, isDragging } = useLibraryDraggable({ ref: articleRef(article), title, preview })
  return (
    <li ref={ref} data-dragging={isDragging || undefined}>
      <button
        ref={handleRef}
        type="button"
        className="collection-picker-handle"
        aria-label={t('library.collection.dragItem', { title })}
      >
        <GripVertical size={15} />
        {row}
      </button>
      <IconButton
        aria-label={`${t('library.collection.addMembers')}：${title}`}
        onClick={() => onToggle(article)}
      >
        <Plus size={16} />
      </IconButton>
    </li>
  )
}

interface PendingMembersProps {
  collectionId: string
  chosen: ArticleSummary[]
  showGuide: boolean
  onToggle: Toggle
  onDrop: (ref: ContentRef) => void
}

/** Where the chosen items gather. */
export function PendingMembers({ collectionId, chosen, showGuide, onToggle, onDrop }: PendingMembersProps) {
  const { t } = useTexts()
  const label = t('library.collection.pendingMembers', { count: chosen.length })
  const { ref, isDropTarget } = useLibraryDroppable(`picker-selection:${collectionId}`, { label, onDrop })
  return (
    <section
      ref={ref}
      className="collection-picker-pending"
      aria-label={label}
      data-over={isDropTarget || undefined}
    >
      <h3 aria-live="polite">{label}</h3>
      {chosen.length > 0 ? (
        <ReaderTooltipProvider>
          <ul>
            {chosen.map((article) => (
              <PendingCover key={article.id} article={article} onToggle={onToggle} />
            ))}
          </ul>
        </ReaderTooltipProvider>
      ) : (
        <div className="collection-picker-hint">
          {showGuide && <CollectionPickerGuide />}
          <b>{t('library.collection.dropHintTitle')}</b>
          <p>{t('library.collection.dropHint')}</p>
        </div>
      )}
    </section>
  )
}

function PendingCover({ article, onToggle }: { article: ArticleSummary; onToggle: Toggle }) {
  const { t } = useTexts()
  const title = articleDisplayTitle(article)
  return (
    <li>
      <ReaderTooltip content={title}>
        <button
          type="button"
          aria-label={`${t('library.collection.removeMember')}：${title}`}
          onClick={() => onToggle(article)}
        >
          <ArticleBook article={article} flat />
          <X size={16} />
        </button>
      </ReaderTooltip>
    </li>
  )
}
