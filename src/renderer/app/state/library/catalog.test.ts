import { QueryObserver } from '@tanstack/react-query'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createAppQueryClient } from '#renderer/app/state/query-client.ts'
import { createAppSessionStore } from '#renderer/app/state/session/session-store.ts'
import type { LibraryCatalogRequest, LibraryCatalogResult } from '#shared/library.ts'
import { collection, desktopStoreWith, snapshot, sessionPorts } from '#tests/fixtures/window-state.ts'
import { CATALOG_SEARCH_DEBOUNCE_MS, libraryCatalogQuery } from './catalog-cache.ts'
import { createPageSizePersistence } from './page-size-persistence.ts'
import { bindLibraryQueryEvents } from './query-events.ts'
import { libraryCatalogInput } from './query-rules.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** A library of 30 items, observed the way the screen does it. */
async function showLibrary() {
  const desktop = desktopStoreWith(snapshot({ collections: [collection('c')] }))
  const session = createAppSessionStore(desktop, sessionPorts)
  const client = createAppQueryClient()
  const pageSizes = createPageSizePersistence()
  const requests: LibraryCatalogRequest[] = []
  async function list(request: LibraryCatalogRequest): Promise<LibraryCatalogResult> {
    requests.push(request)
    const itemCounts = { web: 30, ebook: 0, pdf: 0, text: 0, weread: 0 }
    return { entities: [], itemCounts, page: 1, pageSize: 12, query: '', totalCount: 30, unfilteredCount: 30 }
  }
  const query = () => session.getState().libraryQuery
  const options = () => libraryCatalogQuery(client, list, libraryCatalogInput(query()), 1)
  const observer = new QueryObserver(client, options())
  bindLibraryQueryEvents(desktop, client, session, pageSizes)
  observer.subscribe(() => {})
  session.subscribe(() => observer.setOptions(options()))
  await settle()
  requests.length = 0
  const { receiveStore } = desktop.getState()
  return {
    dispatch: session.getState().actions.dispatchLibraryQuery,
    query,
    requests,
    receiveStore,
    pageSizes,
  }
}

it('sends only the search text that rested, and other changes at once', async () => {
  const { dispatch, requests } = await showLibrary()
  for (const query of ['t', 'ti', 'tide']) {
    dispatch({ type: 'query-changed', query })
    await settle(CATALOG_SEARCH_DEBOUNCE_MS - 1)
  }
  expect(requests).toEqual([])
  await settle(1)
  dispatch({ type: 'sort-changed', sort: 'title' })
  await settle()
  expect(requests).toMatchObject([{ query: 'tide' }, { query: 'tide', sort: 'title' }])
})

it('falls back to the last page', async () => {
  const { dispatch, requests } = await showLibrary()
  dispatch({ type: 'page-changed', page: 7 })
  await settle()
  expect(requests.map(({ page }) => page)).toEqual([7, 3])
})

it('leaves a collection that was deleted elsewhere', async () => {
  const { dispatch, query, receiveStore } = await showLibrary()
  dispatch({ type: 'collection-opened', collectionId: 'c' })
  receiveStore(snapshot({ collections: [collection('c')] }))
  expect(query().scope.kind).toBe('collection')
  receiveStore(snapshot())
  expect(query().scope.kind).toBe('library')
})

it('follows the stored page size, except while a save of its own is pending', async () => {
  const { query, receiveStore, pageSizes } = await showLibrary()
  receiveStore(snapshot({}, { libraryPageSize: 24 }))
  expect(query().pageSize).toBe(24)
  pageSizes.enqueue(24, () => new Promise(() => {}), vi.fn())
  receiveStore(snapshot({}, { libraryPageSize: 6 }))
  expect(query().pageSize).toBe(24)
})

it('returns to the confirmed page size only when the newest save fails', async () => {
  const pageSizes = createPageSizePersistence()
  const fallBack = vi.fn()
  const fail = () => Promise.reject(new Error('disk full'))
  pageSizes.enqueue(6, fail, fallBack)
  pageSizes.enqueue(18, async () => {}, fallBack)
  pageSizes.enqueue(24, fail, fallBack)
  await settle()
  expect(fallBack.mock.calls).toEqual([[18]])
  expect(pageSizes.hasPendingSave()).toBe(false)
})
