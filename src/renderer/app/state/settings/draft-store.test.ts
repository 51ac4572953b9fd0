import { expect, it } from 'vitest'
import { emptyDesktopStore } from '#core/settings/desktop-store.ts'
import { normalizeAppSettings } from '#core/settings/settings.ts'
import type { DesktopStore } from '#shared/library.ts'
import type { AppSettingsPatch } from '#shared/settings-types.ts'
import { desktopStoreWith } from '#tests/fixtures/window-state.ts'
import { bindSettingsDraftEvents, createSettingsDraftStore } from './draft-store.ts'

const storeWith = (settings: AppSettingsPatch): DesktopStore => ({
  ...emptyDesktopStore,
  settings: normalizeAppSettings(settings),
})

function openDrafts(first: AppSettingsPatch = {}) {
  const requests: { patch: AppSettingsPatch; reply: PromiseWithResolvers<DesktopStore> }[] = []
  const desktop = desktopStoreWith()
  const drafts = createSettingsDraftStore(desktop, {
    saveUser: () => Promise.reject(new Error('unused')),
    saveSettings(patch) {
      const reply = Promise.withResolvers<DesktopStore>()
      requests.push({ patch, reply })
      return reply.promise
    },
  })
  bindSettingsDraftEvents(desktop, drafts)
  desktop.getState().receiveStore(storeWith(first))
  const { general } = drafts.getState().actions
  function change(patch: Partial<DesktopStore['settings']>) {
    const next = { ...drafts.getState().settingsDraft, ...patch }
    general.update(next)
    return general.save(next)
  }
  return { requests, desktop: desktop.getState(), state: drafts.getState, general, change }
}

it('shows the newest of two saves, and repeats exactly the one that failed', async () => {
  const { requests, state, general, change } = openDrafts()
  const saves = [change({ uiLanguage: 'en' }), change({ uiLanguage: 'ja' })]
  requests[1]?.reply.reject(new Error('disk full'))
  await saves[1]
  expect(state().saves.general.saveState).toBe('saving')
  requests[0]?.reply.resolve(storeWith({ uiLanguage: 'en' }))
  await saves[0]
  expect([state().saves.general.saveState, state().settingsDraft.uiLanguage]).toEqual(['error', 'ja'])

  void general.save()
  expect(requests[2]?.patch).toEqual(requests[1]?.patch)
  expect(requests[2]?.patch).not.toHaveProperty('themeId')
})

it.each([
  ['an unlock', { appLockEnabled: true, appLockLocked: true }],
  ['a save by another screen', {}],
])('writes no stale value after %s', (_case, first) => {
  const { requests, desktop, change } = openDrafts(first)
  desktop.unlockStore(storeWith({ uiLanguage: 'ja', bilingualTranslationStyle: 'blur' }))
  void change({ soundEffectsEnabled: false })
  expect(requests[0]?.patch).toMatchObject({ uiLanguage: 'ja', bilingualTranslationStyle: 'blur' })
})
