import { sql, type Column } from 'drizzle-orm'
import { readArticleSummaryCountsForArticles } from '#main/store/articles/counts.ts'
import { articleSummaryColumns } from '#main/store/articles/summaries.ts'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf, perDatabase } from '#main/db/executor.ts'
import { articles, collections, wereadBooks } from '#main/db/schema.ts'
import { rowToArticleSummary } from '#main/store/normalizers/article.ts'
import { rowToCollection } from '#main/store/normalizers/collection.ts'
import { rowToWeReadBook } from '#main/store/normalizers/weread-book.ts'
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

const amongIds = (column: Column) =>
  sql`${column} in (select value from json_each(${sql.placeholder('ids')}))`

const queriesById = perDatabase((db) => ({
  articles: db.select(articleSummaryColumns).from(articles).where(amongIds(articles.id)).prepare(),
  books: db.select().from(wereadBooks).where(amongIds(wereadBooks.bookId)).prepare(),
  collections: db.select().from(collections).where(amongIds(collections.id)).prepare(),
}))

/** Turns a page's candidates into tiles, with a fixed number of reads. One without a record is left out. */
export function hydrateCatalogCandidates(
  db: StoreDatabase,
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

function readCollectionCoverRefs(db: StoreDatabase, collectionIds: string[]): CoverRef[] {
  return collectionIds.length > 0 ? executorOf(db).all(coverRefsStatement, JSON.stringify(collectionIds)) : []
}

function readByIds<Row>(query: { all(values: { ids: string }): Row[] }, ids: string[]): Row[] {
  return ids.length > 0 ? query.all({ ids: JSON.stringify(ids) }) : []
}

function readCollectionsById(db: StoreDatabase, ids: string[]): Map<string, Collection> {
  return new Map(readByIds(queriesById(db).collections, ids).map((row) => [row.id, rowToCollection(row)]))
}

/** The items by content key, as the tiles of a cover: unpinned, and with their own times. */
function readItemTiles(db: StoreDatabase, refs: ContentRef[]): Map<string, LibraryItemEntity> {
  const idsOf = (kind: ContentRef['kind']) => [
    ...new Set(refs.filter((ref) => ref.kind === kind).map(({ id }) => id)),
  ]
  const tiles = new Map<string, LibraryItemEntity>()

  const articleIds = idsOf('article')
  const counts = readArticleSummaryCountsForArticles(db, articleIds)
  for (const row of readByIds(queriesById(db).articles, articleIds)) {
    const article = rowToArticleSummary(row, counts.get(row.id))
    const sortTime = article.createdAt || article.updatedAt
    const key = contentRefKey({ kind: 'article', id: article.id })
    tiles.set(key, { kind: 'item', source: 'article', sortTime, pinned: false, article })
  }
  for (const weread of readByIds(queriesById(db).books, idsOf('weread')).map(rowToWeReadBook)) {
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
