import { expect, it } from 'vitest'
import { libraryCatalogInput } from './query-rules.ts'
import {
  createLibraryQuerySessionState,
  libraryQuerySessionReducer,
  type LibraryQueryEvent,
} from './query-session.ts'

const start = createLibraryQuerySessionState({
  page: 3,
  searchQuery: 'tide',
  selectedTypes: ['pdf', 'collection'],
})
const inCollection = { kind: 'collection', collectionId: 'c' }
const opened: LibraryQueryEvent = { type: 'collection-opened', collectionId: 'c' }

it.each<[string, LibraryQueryEvent[], object]>([
  [
    'a search returns to page 1',
    [{ type: 'query-changed', query: 'salt' }],
    { page: 1, searchQuery: 'salt' },
  ],
  ['an unknown page size is 12', [{ type: 'page-size-changed', pageSize: 10 }], { page: 1, pageSize: 12 }],
  [
    'all types are no filter',
    [{ type: 'type-toggled', value: 'web', availableCount: 3 }],
    { selectedTypes: new Set() },
  ],
  [
    'pruning keeps the page',
    [{ type: 'types-pruned', available: new Set(['pdf']) }],
    { page: 3, selectedTypes: new Set(['pdf']) },
  ],
  [
    'a collection keeps the search',
    [opened],
    { scope: inCollection, page: 1, searchQuery: 'tide', selectedTypes: new Set(['pdf']) },
  ],
  [
    'a deleted collection is left',
    [opened, { type: 'collection-removed', existingIds: new Set() }],
    { scope: { kind: 'library' } },
  ],
  ['a later page is forward', [{ type: 'page-changed', page: 4.9 }], { page: 4, pageTransition: 'forward' }],
  [
    'no number is page 1',
    [{ type: 'page-changed', page: Number.NaN }],
    { page: 1, pageTransition: 'backward' },
  ],
  ['no pages is page 1', [{ type: 'page-clamped', pageCount: 0 }], { page: 1, pageTransition: 'none' }],
])('%s', (_name, events, expected) => {
  expect(events.reduce(libraryQuerySessionReducer, start)).toMatchObject(expected)
})

it.each<LibraryQueryEvent>([
  { type: 'query-changed', query: '' },
  { type: 'types-reset' },
  { type: 'types-pruned', available: new Set() },
  { type: 'collection-closed' },
  { type: 'collection-removed', existingIds: new Set() },
  { type: 'page-changed', page: 1 },
  { type: 'page-clamped', pageCount: 5 },
])('keeps the very same state when $type changes nothing', (event) => {
  const state = createLibraryQuerySessionState()
  expect(libraryQuerySessionReducer(state, event)).toBe(state)
})

it('leaves defaults out of the request', () => {
  expect(libraryCatalogInput(createLibraryQuerySessionState())).toStrictEqual({
    scope: { kind: 'library' },
    query: '',
    page: 1,
    pageSize: 12,
  })
})
