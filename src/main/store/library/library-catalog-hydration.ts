import type { ReadableDatabase } from '#main/db/handle.ts'
import { readArticleSummaryCountsForArticles } from '#main/store/articles/counts.ts'
import { selectArticleSummaries } from '#main/store/articles/summaries.ts'
import { rowToArticleSummary, type ArticleSummaryRow } from '#main/store/normalizers/article.ts'
import { rowToCollection, type CollectionRow } from '#main/store/normalizers/collection.ts'
import { rowToWeReadBook, type WeReadBookRow } from '#main/store/normalizers/weread-book.ts'
import {
  contentRefKey,
  type Collection,
  type ContentRef,
  type LibraryEntity,
  type LibraryItemEntity,
} from '#shared/library.ts'
import type { WeReadBook } from '#shared/sources/weread.ts'
import type { LibraryCatalogCandidate } from './catalog-sql.ts'

interface CoverRef extends ContentRef {
  collectionId: string
  memberCount: number
}

const COLLECTION_COVER_LIMIT = 9

const coverRefsStatement = `
  select page.value as collectionId, member_kind as kind, member_id as id,
    (select count(*) from collection_members where collection_id = page.value) as memberCount
  from json_each(?) as page
  cross join collection_members as cover on cover.rowid in (
    select rowid from collection_members where collection_id = page.value
    order by added_at desc, member_kind, member_id limit ${COLLECTION_COVER_LIMIT})
  order by added_at desc, member_kind, member_id`

/** Converts a page's candidates to tiles, with a fixed number of queries. */
export function hydrateCatalogCandidates(
  db: ReadableDatabase,
  candidates: LibraryCatalogCandidate[],
): LibraryEntity[] {
  const collectionIds = candidates.filter(({ type }) => type === 'collection').map(({ id }) => id)
  const itemRefs = candidates.filter(({ type }) => type !== 'collection').map(itemRef)
  const coverRefs = readCollectionCoverRefs(db, collectionIds)
  const items = readItemTiles(db, [...itemRefs, ...coverRefs])
  const collectionsById = readCollectionsById(db, collectionIds)
  const coversById = Map.groupBy(coverRefs, (ref) => ref.collectionId)

  return candidates.flatMap((candidate): LibraryEntity | [] => {
    const { id, type, sortTime, pinned } = candidate
    if (type !== 'collection') {
      const item = items.get(contentRefKey(itemRef(candidate)))
      return item ? { ...item, sortTime, pinned } : []
    }
    const collection = collectionsById.get(id)
    if (!collection) return []
    const covers = coversById.get(id) ?? []
    const coverMembers = covers.flatMap((ref) => items.get(contentRefKey(ref)) ?? [])
    return {
      kind: 'col',
      collection,
      coverMembers,
      memberCount: covers[0]?.memberCount ?? 0,
      sortTime,
      pinned,
    }
  })
}

function itemRef({ id, type }: LibraryCatalogCandidate): ContentRef {
  return { kind: type === 'weread' ? 'weread' : 'article', id }
}

function readCollectionCoverRefs(db: ReadableDatabase, collectionIds: string[]): CoverRef[] {
  return collectionIds.length > 0 ? db.all(coverRefsStatement, JSON.stringify(collectionIds)) : []
}

function readByIds<Row>(db: ReadableDatabase, select: string, ids: string[], id = 'id'): Row[] {
  const sql = `${select} where ${id} in (select value from json_each(?))`
  return ids.length > 0 ? db.all(sql, JSON.stringify(ids)) : []
}

function readCollectionsById(db: ReadableDatabase, ids: string[]): Map<string, Collection> {
  const rows = readByIds<CollectionRow>(db, 'select * from collections', ids)
  return new Map(rows.map((row) => [row.id, rowToCollection(row)]))
}

/**
 * Returns the items' tiles by content key. The caller must still set `pinned` and `sortTime`, except for the covers of
 * a collection.
 */
function readItemTiles(db: ReadableDatabase, refs: ContentRef[]): Map<string, LibraryItemEntity> {
  const idsOf = (kind: ContentRef['kind']) => [
    ...new Set(refs.filter((ref) => ref.kind === kind).map(({ id }) => id)),
  ]
  const tiles = new Map<string, LibraryItemEntity>()

  const articleIds = idsOf('article')
  const counts = readArticleSummaryCountsForArticles(db, articleIds)
  for (const row of readByIds<ArticleSummaryRow>(db, selectArticleSummaries, articleIds)) {
    const article = rowToArticleSummary(row, counts.get(row.id))
    const sortTime = article.createdAt || article.updatedAt
    const key = contentRefKey({ kind: 'article', id: article.id })
    tiles.set(key, { kind: 'item', source: 'article', sortTime, pinned: false, article })
  }
  const books = readByIds<WeReadBookRow>(db, 'select * from weread_books', idsOf('weread'), 'book_id')
  for (const weread of books.map(rowToWeReadBook)) {
    const key = contentRefKey({ kind: 'weread', id: weread.bookId })
    tiles.set(key, {
      kind: 'item',
      source: 'weread',
      sortTime: weReadBookSortTime(weread),
      pinned: false,
      weread,
    })
  }
  return tiles
}

function weReadBookSortTime({ lastReadAt, updatedAt }: WeReadBook): string {
  if (!lastReadAt) return updatedAt
  const time = new Date(lastReadAt < 1e12 ? lastReadAt * 1000 : lastReadAt)
  return Number.isNaN(time.getTime()) ? updatedAt : time.toISOString()
}
