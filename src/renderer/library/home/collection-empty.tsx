import { Check, Plus } from 'lucide-react'
import { useState, type AnimationEvent } from 'react'
import { Button } from '#renderer/app/kit/button.tsx'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { useLibraryCatalog } from '#renderer/app/state/library/catalog.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { ArticleBook } from '#renderer/common/covers/article-book.tsx'
import { CratePlusIcon } from '#renderer/common/crate-icons.tsx'
import { LibraryImportEntryGrid, type ImportOpeners } from '#renderer/common/import-entry-grid.tsx'
import { articleDisplayTitle } from '#renderer/common/item-display.ts'
import { ItemRow } from '#renderer/library/item-row.tsx'
import { articleRef, isArticleEntity } from '#renderer/library/library-items.ts'
import { reportFailure } from '#renderer/library/report-failure.ts'
import { Crate, CrateGhosts } from '#renderer/library/shelf/crate.tsx'
import type { Collection, ContentRef } from '#shared/library.ts'
import type { ArticleSummary } from '#shared/sources/article-types.ts'
import { LibraryEmpty } from './empty-states.tsx'
import './collection-empty.css'

interface LibraryCollectionEmptyProps {
  collection: Collection
  catalogRevision: number
  libraryHasItems: boolean
  openers: ImportOpeners
  onAddExisting: () => void
  onAddMember: (member: ContentRef) => Promise<void>
}

const QUICK_ADD_COUNT = 4

/** An empty crate and the quickest ways to fill it. An item is saved once its cover has dropped in. */
export function LibraryCollectionEmpty({
  collection,
  libraryHasItems,
  ...props
}: LibraryCollectionEmptyProps) {
  const { t } = useTexts()
  const [dropping, setDropping] = useState<ArticleSummary | null>(null)
  const { result } = useLibraryCatalog(
    { scope: { kind: 'picker', collectionId: collection.id }, page: 1, pageSize: QUICK_ADD_COUNT },
    props.catalogRevision,
    libraryHasItems,
  )
  // While it loads, the page may be the picker's, which is longer.
  const offered = result?.entities.filter(isArticleEntity).slice(0, QUICK_ADD_COUNT) ?? []

  function saveDropped(event: AnimationEvent) {
    if (!dropping || event.target !== event.currentTarget) return
    props.onAddMember(articleRef(dropping)).catch((error: unknown) => {
      setDropping(null)
      reportFailure('library.collection.saveFailed')(error)
    })
  }

  const crate = (
    <Crate>
      <CrateGhosts />
      {dropping && (
        <span className="library-collection-crate-member" onAnimationEnd={saveDropped}>
          <ArticleBook article={dropping} flat />
        </span>
      )}
    </Crate>
  )

  return (
    <LibraryEmpty
      className={classNames('library-collection-empty', dropping && 'is-receiving')}
      art={crate}
      title={t('library.collection.emptyTitle', { name: collection.name })}
      text={t(`library.collection.${libraryHasItems ? 'emptyDescription' : 'emptyNoLibraryDescription'}`)}
    >
      {libraryHasItems ? (
        <>
          <Button variant="secondary" onClick={props.onAddExisting}>
            <CratePlusIcon size={16} />
            {t('library.collection.pickFromLibrary')}
          </Button>
          <div className="library-quick-add">
            {offered.length > 0 && <h3>{t('library.collection.quickAdd')}</h3>}
            <ul>
              {offered.map(({ article }) => (
                <li key={article.id}>
                  <ItemRow article={article} />
                  <IconButton
                    aria-label={`${t('library.collection.addMembers')}：${articleDisplayTitle(article)}`}
                    aria-disabled={dropping !== null}
                    onClick={() => setDropping(dropping ?? article)}
                  >
                    {dropping?.id === article.id ? <Check size={16} /> : <Plus size={16} />}
                  </IconButton>
                </li>
              ))}
            </ul>
          </div>
        </>
      ) : (
        <LibraryImportEntryGrid {...props.openers} />
      )}
    </LibraryEmpty>
  )
}
