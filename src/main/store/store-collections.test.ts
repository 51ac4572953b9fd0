import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getDatabase, getSqliteExecutor } from '#main/db/connection.ts'
import { annotations, articles } from '#main/db/schema.ts'
import type { ContentRef } from '#shared/library.ts'
import { freshLibraryPerTest } from '#tests/fixtures/database.ts'
import {
  addCollectionMembers,
  createCollection,
  deleteCollection,
  listCollections,
  listDistillationLibrary,
  listLibraryPins,
  removeCollectionMember,
  renameCollection,
  setLibraryPin,
} from './store-collections.ts'

freshLibraryPerTest()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

const article = (id: string): ContentRef => ({ kind: 'article', id })

function later(): string {
  vi.setSystemTime(Date.now() + 1000)
  return new Date().toISOString()
}

test('members are added once, and only a change moves the collection', () => {
  const collectionId = createCollection({ name: ' Essays ' }).collection.id
  const addedAt = later()
  addCollectionMembers({ collectionId, members: [article(' a '), article('a'), article(' ')] })
  later()
  const { members } = addCollectionMembers({ collectionId, members: [article('a')] })
  expect(members).toEqual([{ collectionId, member: article('a'), addedAt }])
  expect(listCollections()).toMatchObject([{ name: 'Essays', updatedAt: addedAt, members }])

  addCollectionMembers({ collectionId, members: [{ kind: 'weread', id: 'a' }] })
  const updatedAt = later()
  expect(removeCollectionMember({ collectionId, member: article('a') }).members).toMatchObject([
    { member: { kind: 'weread' } },
  ])
  expect(listCollections()).toMatchObject([{ updatedAt }])
})

test('a deleted collection takes its members and its pin, and is refused from then on', () => {
  const collectionId = createCollection({ name: 'Essays' }).collection.id
  addCollectionMembers({ collectionId, members: [article('a')] })
  setLibraryPin({ target: { kind: 'collection', id: collectionId }, pinned: true })
  expect(() => renameCollection({ collectionId, name: ' ' })).toThrow('COLLECTION_NAME_REQUIRED')

  deleteCollection(collectionId)
  expect([
    listCollections(),
    listLibraryPins(),
    getSqliteExecutor().all('select * from collection_members'),
  ]).toEqual([[], [], []])
  expect(() => renameCollection({ collectionId, name: ' ' })).toThrow('COLLECTION_NOT_FOUND')
  expect(() => addCollectionMembers({ collectionId, members: [] })).toThrow('COLLECTION_NOT_FOUND')
})

test('pinning again moves to the front; unpinning tells the earlier time', () => {
  const pin = (id: string, pinned = true) => setLibraryPin({ target: article(id), pinned })
  pin('a')
  later()
  pin('b')
  const pinnedAt = later()
  pin('a')
  expect(listLibraryPins().map(({ targetId }) => targetId)).toEqual(['a', 'b'])
  later()
  expect(pin('a', false)).toEqual({
    type: 'library-pin',
    pinned: false,
    pin: { targetKind: 'article', targetId: 'a', pinnedAt },
  })
  expect(listLibraryPins()).toHaveLength(1)
})

test('on a full disk a write fails whole, and works once there is room', () => {
  const collectionId = createCollection({ name: 'Essays' }).collection.id
  const members = Array.from({ length: 500 }, (_, index) => article(`${index}`.padEnd(200, '.')))
  const before = listCollections()
  later()

  getDatabase().$client.pragma('max_page_count = 1')
  expect(() => addCollectionMembers({ collectionId, members })).toThrow('disk is full')
  expect(listCollections()).toEqual(before)

  getDatabase().$client.pragma('max_page_count = 100000')
  expect(addCollectionMembers({ collectionId, members }).members).toHaveLength(500)
})

test('the distillation library lists and finds what is published', () => {
  const times = { createdAt: '2026-01-01', updatedAt: '2026-01-01' }
  getDatabase()
    .insert(articles)
    .values({ id: 'a', title: 'Title', url: 'https://example.org/a', ...times })
    .run()
  const distil = (id: string, distillationContent: string, distillationStatus = 'published') =>
    getDatabase()
      .insert(annotations)
      .values({
        id,
        articleId: 'a',
        anchor: { exact: 'quote' },
        author: 'user',
        distillationStatus,
        distillationContent,
        distillationUpdatedAt: later(),
        ...times,
      })
      .run()
  distil('old', 'Slow reading, 100%')
  distil('new', '𠮷野 reads')
  distil('blank', ' \u3000')
  distil('draft', 'Slow draft', 'unpublished')
  const found = (query: string) => listDistillationLibrary({ query }).items.map((item) => item.annotationId)

  expect(['', ' READ ', 'slow', '%', '𠮷野', 'no"thing'].map(found)).toEqual([
    ['new', 'old'],
    ['new', 'old'],
    ['old'],
    ['old'],
    ['new'],
    [],
  ])
  expect(listDistillationLibrary({ query: 'sl' })).toMatchObject({
    totalCount: 1,
    unfilteredCount: 2,
    items: [{ articleTitle: 'Title', sourceUrl: 'https://example.org/a', anchorText: 'quote' }],
  })
  getSqliteExecutor().run(
    `update annotations set distillation_status = iif(id = 'draft', 'published', 'unpublished')`,
  )
  expect(found('slow')).toEqual(['draft'])
})
