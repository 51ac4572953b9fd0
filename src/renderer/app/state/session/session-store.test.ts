import { expect, it, vi } from 'vitest'
import { summarizeReadingActivity } from '#core/reader/reading-stats.ts'
import type { WeReadState } from '#shared/sources/weread.ts'
import { desktopStoreWith, snapshot, sessionPorts } from '#tests/fixtures/window-state.ts'
import { sourceAwareDialogStyle } from './dialog-origin.ts'
import { initialNavigation } from './navigation.ts'
import { createAppSessionStore, type AppSessionOptions } from './session-store.ts'

function startSession(options?: Partial<AppSessionOptions>) {
  const { getState } = createAppSessionStore(desktopStoreWith(snapshot()), { ...sessionPorts, ...options })
  const { actions } = getState()
  const view = {
    isReadingArticle: (id: string) => id === 'open',
    openArticle: vi.fn(),
    showHome: () => actions.setReaderOpen(false),
    leaveCollection: vi.fn(),
  }
  return { getState, actions, view, releaseView: actions.registerLibraryView(view) }
}

it('keeps the reader open on the library, and starts afresh when coming from another surface', () => {
  const { getState, actions, view } = startSession()
  actions.openLibraryImport('pdf')
  actions.setReaderOpen(true)
  actions.openLibrary()
  expect(getState().navigation).toEqual({ ...initialNavigation, readerOpen: true })
  actions.openAgents()
  actions.setReaderOpen(true)
  expect(getState().navigation).toEqual({ surface: 'agents' })
  actions.openLibraryOrLeaveCollection()
  expect(getState().navigation).toBe(initialNavigation)
  expect(view.leaveCollection).not.toHaveBeenCalled()
  actions.openLibraryOrLeaveCollection()
  expect(view.leaveCollection).toHaveBeenCalledOnce()
})

it('leaves the reader for an import, whose dialog stays while it is busy', () => {
  const { getState, actions } = startSession()
  actions.setReaderOpen(true)
  actions.runMenuCommand('import-web')
  actions.setLibraryImportBusy(true)
  actions.runMenuCommand('import-pdf')
  actions.closeLibraryImport()
  expect(getState().navigation).toEqual({ ...initialNavigation, importDialog: 'article' })
  actions.setLibraryImportBusy(false)
  actions.closeLibraryImport()
  expect(getState().navigation).toEqual(initialNavigation)
})

it('opens the article of a revealed passage unless it is being read, and keeps the newest reveal', () => {
  const { getState, actions, view, releaseView } = startSession()
  actions.revealPassage({ articleId: 'open', start: 0, end: 4 })
  actions.revealPassage({ articleId: 'other', start: 0, end: 4 })
  actions.consumePendingRevealPassage(1)
  expect(view.openArticle.mock.calls).toEqual([['other']])
  expect(getState().pendingRevealPassage).toMatchObject({ articleId: 'other', token: 2 })
  releaseView()
  actions.revealPassage({ articleId: 'open', start: 0, end: 4 })
  expect(getState().navigation).toMatchObject({ pendingOpenArticle: { articleId: 'open', view: 'source' } })
})

it.each([
  ['keeps', 'open', true],
  ['drops', 'other', false],
])('%s the passage of an item that is %s when a reader opens or closes', (_, articleId, isKept) => {
  const { getState, actions } = startSession()
  actions.revealPassage({ articleId, start: 0, end: 4 })
  actions.setReaderOpen(true)
  expect(getState().pendingRevealPassage !== null).toBe(isKept)
})

it('keeps the anchor of a settings section, and hides traces outside developer mode', () => {
  const { getState, actions } = startSession()
  actions.openSettingsSection('models', 'local-memory')
  expect(getState()).toMatchObject({
    requestedSettingsSection: 'models',
    requestedSettingsAnchor: 'local-memory',
  })
  actions.changeSettingsSection('aiTrace')
  expect(getState()).toMatchObject({ requestedSettingsSection: 'about', requestedSettingsAnchor: null })
})

it('runs one WeRead sync at a time', async () => {
  const sync = Promise.withResolvers<WeReadState | null>()
  const syncWeRead = vi.fn(() => sync.promise)
  const { getState, actions } = startSession({ syncWeRead })
  const runs = [actions.syncWeReadLibrary(), actions.syncWeReadLibrary()]
  sync.resolve(null)
  await Promise.all(runs)
  expect([syncWeRead.mock.calls.length, getState().weReadLibrarySyncing]).toEqual([1, false])
})

it.each([
  [{ x: 0, y: 0, width: 20, height: 20 }, ['1%', '1.25%', '-39.2px', '-31.2px']],
  [{ x: 1200, y: 390, width: 20, height: 20 }, ['100%', '50%', '42px', '0px']],
  [{ x: Number.NaN, y: 0, width: 20, height: 20 }, ['50%', '50%', '0px', '0px']],
])('lets a dialog grow out of %o', (source, values) => {
  expect(Object.values(sourceAwareDialogStyle(source, { innerWidth: 1000, innerHeight: 800 }))).toEqual(
    values,
  )
})

it('keeps its statistics when a refresh fails, and takes none that arrive after a lock', async () => {
  const activity = summarizeReadingActivity([])
  const readStatsActivity = vi.fn(async () => activity)
  const { getState, actions } = startSession({ readStatsActivity })
  await actions.openStats()
  readStatsActivity.mockRejectedValueOnce(new Error('busy'))
  await actions.openStats()
  expect(getState()).toMatchObject({ statsActivity: activity, statsReadFailed: true })

  const opening = actions.openStats()
  actions.resetForLock()
  await opening
  expect(getState()).toMatchObject({ statsActivity: null, statsReadFailed: false })
})
