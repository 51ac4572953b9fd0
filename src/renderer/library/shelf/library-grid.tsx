import { memo } from 'react'
import { libraryEntityKey, type ShelfEntity } from '#renderer/library/library-items.ts'
import { ArticleLibraryCard } from './article-card.tsx'
import { LibraryCollectionCard } from './collection-card.tsx'
import type { LibraryGridActions } from './grid-actions.ts'
import './shelf.css'

type LibraryEntityGridProps = { entities: ShelfEntity[]; actions: LibraryGridActions }

/** One page of the catalog as books on shelves. It is not drawn again while the reader types a search. */
export const LibraryEntityGrid = memo(function LibraryEntityGrid({
  entities,
  actions,
}: LibraryEntityGridProps) {
  return (
    <div className="library-entity-scroll">
      <div className="library-shelf-grid">
        {entities.map((entity) => {
          const key = libraryEntityKey(entity)
          return (
            <div key={key} className="library-shelf-slot" data-library-item={key}>
              {entity.kind === 'col' ? (
                <LibraryCollectionCard entity={entity} actions={actions} />
              ) : (
                <ArticleLibraryCard entity={entity} actions={actions} />
              )}
            </div>
          )
        })}
      </div>
    </div>
  )
})
