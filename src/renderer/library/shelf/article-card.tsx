import { Layers, Pencil, PencilLine, Trash2 } from 'lucide-react'
import { DropdownMenuItem, DropdownMenuSeparator } from '#renderer/app/kit/dropdown-menu.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { ArticleBook } from '#renderer/common/covers/article-book.tsx'
import { CrateMinusIcon, CratePlusIcon } from '#renderer/common/crate-icons.tsx'
import { articleDisplayTitle } from '#renderer/common/item-display.ts'
import {
  formatLibraryShortDate,
  libraryTypeLabel,
  type ArticleEntity,
} from '#renderer/library/library-items.ts'
import { libraryArticleAuthorLabel, libraryArticleOpenLabel, libraryArticleProgress } from './card-rules.ts'
import type { CardProps } from './grid-actions.ts'
import { LibraryShelfItem } from './shelf-item.tsx'

export function ArticleLibraryCard({ entity, actions }: CardProps<ArticleEntity>) {
  const { t } = useTexts()
  const { article } = entity
  const { removeCollectionMember } = actions
  const title = articleDisplayTitle(article)
  const { annotationCount: annotations, distillationCount: distillations } = article.counts
  const countsLabel = t('library.stats.label', { annotations, distillations })

  return (
    <LibraryShelfItem
      entity={entity}
      actions={actions}
      title={title}
      author={libraryArticleAuthorLabel(article)}
      openLabel={libraryArticleOpenLabel(article, title)}
      onOpen={() => actions.openArticle(article)}
      cover={<ArticleBook article={article} />}
      progress={libraryArticleProgress(article)}
      facts={
        <>
          <time dateTime={article.createdAt}>{formatLibraryShortDate(article.createdAt)}</time>
          <span className="library-shelf-item-type">{libraryTypeLabel(article.sourceType)}</span>
        </>
      }
      counts={
        <span className="library-shelf-item-counts" role="img" aria-label={countsLabel} title={countsLabel}>
          <PencilLine size={13} />
          {annotations}
          <Layers size={13} />
          {distillations}
        </span>
      }
    >
      <DropdownMenuItem onClick={() => actions.manageItemCollections(article)}>
        <CratePlusIcon />
        {t('library.collection.addToCollection')}
      </DropdownMenuItem>
      <DropdownMenuItem onClick={() => actions.editArticleMetadata(article)}>
        <Pencil />
        {t('library.editMetadata.menuAction')}
      </DropdownMenuItem>
      {removeCollectionMember && (
        <DropdownMenuItem onClick={() => removeCollectionMember(article)}>
          <CrateMinusIcon />
          {t('library.collection.removeMember')}
        </DropdownMenuItem>
      )}
      <DropdownMenuSeparator />
      <DropdownMenuItem
        variant="danger"
        aria-label={t('library.actions.deleteArticleAria', { title })}
        onClick={() => actions.requestArticleDeletion(article)}
      >
        <Trash2 />
        {t('library.actions.deleteArticle')}
      </DropdownMenuItem>
    </LibraryShelfItem>
  )
}
